/**
 * Passkeys: the service's options become the browser's prompt, and what the prompt gives becomes JSON again. A
 * passkey signs in and no more; it doesn't bring the account's keys.
 */
import * as v from "valibot";
import { fromBase64Url, toBase64Url } from "../../crypto/bytes";
import type { AccountApi } from "../api/account-api";
import type { Passkey, SessionGrant } from "../records/account";
import { openRecord, record } from "../records/reading";
import type { ServerInfo } from "../records/server";
import { PasskeyCancelled, PasskeyError } from "./errors";

/**
 * The relying party of this page's passkeys, which is its host name; null where passkeys aren't offered. The
 * service lists the origins that may use them.
 */
export function passkeyRpIdFor(
  server: ServerInfo | null,
  origin = globalThis.location?.origin ?? "",
  available = "PublicKeyCredential" in globalThis && "credentials" in navigator,
): string | null {
  const offered = available && origin !== "" && server?.passkeys?.webOrigins.includes(origin);
  return offered ? new URL(origin).hostname : null;
}

export async function signInWithPasskey(
  accounts: AccountApi,
  rpId: string,
  deviceName: string,
): Promise<SessionGrant> {
  // The challengeId waits here while the prompt is open and goes back with the answer. If the
  // prompt fails or is cancelled, passkeyLogin isn't called.
  const { challengeId, options } = await accounts.passkeyLoginOptions(rpId);
  return accounts.passkeyLogin(challengeId, await getPasskeyAssertion(options), deviceName);
}

export async function registerPasskey(accounts: AccountApi, rpId: string, name: string): Promise<Passkey> {
  const { challengeId, options } = await accounts.passkeyCreateOptions(rpId);
  return accounts.addPasskey(challengeId, await createPasskeyCredential(options), name);
}

/**
 * JSON carries bytes as base64url text, but the browser's credential calls want buffers.
 */
const encodedBytes = v.pipe(v.string(), v.transform(fromBase64Url));

/**
 * A list that is left out becomes an empty one, so the browser is given an array either way.
 */
const Descriptors = v.optional(
  v.array(record({ id: encodedBytes, type: v.string(), transports: v.optional(v.array(v.string())) })),
  [],
);

/** Time limits, user verification and the like are the service's choice and pass through as they are. */
const CreationOptions = openRecord({
  challenge: encodedBytes,
  user: openRecord({ id: encodedBytes }),
  excludeCredentials: Descriptors,
});
const RequestOptions = openRecord({ challenge: encodedBytes, allowCredentials: Descriptors });

async function createPasskeyCredential(options: object): Promise<object> {
  // Parsing happens inside the callback, so options that can't be read are turned into a
  // PasskeyError like a failed prompt. Outside it, valibot's own error would reach the caller.
  const credential = await prompt(true, async () => {
    const publicKey: unknown = v.parse(CreationOptions, options);
    return navigator.credentials.create({ publicKey: publicKey as PublicKeyCredentialCreationOptions });
  });
  // The type declarations give just the general response. A credential from create() carries an
  // attestation, one from get() an assertion, which is why the two functions cast differently.
  const response = credential.response as AuthenticatorAttestationResponse;
  return encodeCredential(credential, {
    attestationObject: encode(response.attestationObject),
    // Not every browser tells them.
    transports: response.getTransports?.() ?? [],
  });
}

async function getPasskeyAssertion(options: object): Promise<object> {
  const credential = await prompt(false, async () => {
    const publicKey: unknown = v.parse(RequestOptions, options);
    return navigator.credentials.get({ publicKey: publicKey as PublicKeyCredentialRequestOptions });
  });
  const response = credential.response as AuthenticatorAssertionResponse;
  // An authenticator may leave the user handle out, which the browser reports as null. As
  // undefined it disappears from the JSON.
  return encodeCredential(credential, {
    authenticatorData: encode(response.authenticatorData),
    signature: encode(response.signature),
    userHandle: response.userHandle ? encode(response.userHandle) : undefined,
  });
}

/**
 * Runs ask and settles its three outcomes: a public key credential is returned, a rejection is
 * translated by passkeyErrorOf, and anything else counts as cancelled. The callback has to be
 * async, because a plain throw would escape before catch is attached.
 */
async function prompt(
  creating: boolean,
  ask: () => Promise<Credential | null>,
): Promise<PublicKeyCredential> {
  const credential = await ask().catch((failure: unknown) => {
    throw passkeyErrorOf(failure, creating);
  });
  if (credential?.type !== "public-key") throw new PasskeyCancelled();
  return credential as PublicKeyCredential;
}

/**
 * JSON.stringify would turn an ArrayBuffer into an empty object, so the byte fields are encoded
 * one by one. Both ceremonies share clientDataJSON and hand in the rest as response.
 */
function encodeCredential(credential: PublicKeyCredential, response: object): object {
  return {
    id: credential.id,
    rawId: encode(credential.rawId),
    type: credential.type,
    clientExtensionResults: credential.getClientExtensionResults(),
    authenticatorAttachment: credential.authenticatorAttachment ?? undefined,
    response: { clientDataJSON: encode(credential.response.clientDataJSON), ...response },
  };
}

function encode(bytes: ArrayBuffer): string {
  return toBase64Url(new Uint8Array(bytes));
}

/**
 * Goes by the error's name, since the message differs between browsers. What isn't an Error gets
 * an empty name and ends at the general sentence.
 */
export function passkeyErrorOf(failure: unknown, creating: boolean): PasskeyError | PasskeyCancelled {
  const name = failure instanceof Error ? failure.name : "";
  // Browsers use NotAllowedError for a dismissed prompt and for one that timed out, so the two
  // can't be told apart.
  if (name === "NotAllowedError" || name === "AbortError") return new PasskeyCancelled();
  // While creating, this name means that an authenticator already holds one of the
  // excludeCredentials. When signing in it has no such meaning and falls through to the general
  // sentence.
  if (creating && name === "InvalidStateError") {
    return new PasskeyError("This browser's password manager already has a passkey for this account.");
  }
  if (name === "SecurityError") return new PasskeyError("This browser won't use passkeys on this address.");
  return new PasskeyError(
    creating
      ? "This browser couldn't make a passkey. Try again, or use another browser."
      : "This browser couldn't use a passkey. Try again, or sign in with your password.",
  );
}
