/** The browser's passkey prompt: the service's options open it, and what it gives becomes JSON again. */
import * as v from "valibot";
import { fromBase64Url, toBase64Url } from "../../../../contract/crypto/bytes";
import { record } from "../../../../contract/reading/record";
import { PasskeyCancelled, PasskeyError } from "../errors";

/**
 * Shared by both ceremonies' schemas: base64url text in the service's JSON becomes the bytes that
 * the browser expects.
 */
export const encodedBytes = v.pipe(v.string(), v.transform(fromBase64Url));

export const Descriptors = v.optional(
  v.array(record({ id: encodedBytes, type: v.string(), transports: v.optional(v.array(v.string())) })),
  [],
);

/**
 * The flag creating changes nothing but the wording of a failure. Callers parse their options
 * inside ask, so unreadable ones end as a PasskeyError before a prompt opens.
 */
export async function promptForPasskey(
  creating: boolean,
  ask: () => Promise<Credential | null>,
): Promise<PublicKeyCredential> {
  const credential = await ask().catch((failure: unknown) => {
    throw passkeyErrorOf(failure, creating);
  });
  // A prompt that resolves to null, or to another kind of credential, is treated like one the user
  // closed.
  if (credential?.type !== "public-key") throw new PasskeyCancelled();
  return credential as PublicKeyCredential;
}

/**
 * Gives an object that survives JSON.stringify: buffers become base64url text, and a null
 * attachment becomes undefined and is left out.
 */
export function encodeCredential(credential: PublicKeyCredential, response: object): object {
  return {
    id: credential.id,
    rawId: encodeBytes(credential.rawId),
    type: credential.type,
    clientExtensionResults: credential.getClientExtensionResults(),
    authenticatorAttachment: credential.authenticatorAttachment ?? undefined,
    response: { clientDataJSON: encodeBytes(credential.response.clientDataJSON), ...response },
  };
}

export function encodeBytes(bytes: ArrayBuffer): string {
  return toBase64Url(new Uint8Array(bytes));
}

/**
 * The order matters little, but the flag does: InvalidStateError gets its own sentence when
 * creating, and the general sign-in sentence otherwise.
 */
function passkeyErrorOf(failure: unknown, creating: boolean): PasskeyError | PasskeyCancelled {
  const name = failure instanceof Error ? failure.name : "";
  if (name === "NotAllowedError" || name === "AbortError") return new PasskeyCancelled();
  if (creating && name === "InvalidStateError") {
    return new PasskeyError("This computer already has a passkey for this account.");
  }
  if (name === "SecurityError") return new PasskeyError("This computer won't use passkeys for Vantro.");
  return new PasskeyError(
    creating
      ? "This computer couldn't make a passkey. Try again, or use another device."
      : "This computer couldn't use a passkey. Try again, or sign in with your password.",
  );
}
