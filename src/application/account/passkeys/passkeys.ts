/** Signing in with a passkey. It signs in and no more: it doesn't bring the account's keys. */
import * as v from "valibot";
import type { SessionGrant } from "../../../../contract/accounts/account-records";
import { openRecord } from "../../../../contract/reading/record";
import type { ServerInfo } from "../../../../contract/server-info";
import { passkeyLogin, passkeyLoginOptions } from "../../api/account-sign-in-api";
import type { ApiOwner } from "../../api/api";
import { Descriptors, encodeBytes, encodeCredential, encodedBytes, promptForPasskey } from "./passkey-prompt";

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
  service: ApiOwner,
  rpId: string,
  deviceName: string,
): Promise<SessionGrant> {
  const { challengeId, options } = await passkeyLoginOptions(service, rpId);
  return passkeyLogin(service, challengeId, await getPasskeyAssertion(options), deviceName);
}

/** Time limits, user verification and the like are the service's choice and pass through as they are. */
const RequestOptions = openRecord({ challenge: encodedBytes, allowCredentials: Descriptors });

async function getPasskeyAssertion(options: object): Promise<object> {
  const credential = await promptForPasskey(false, async () => {
    const publicKey: unknown = v.parse(RequestOptions, options);
    return navigator.credentials.get({ publicKey: publicKey as PublicKeyCredentialRequestOptions });
  });
  const response = credential.response as AuthenticatorAssertionResponse;
  return encodeCredential(credential, {
    authenticatorData: encodeBytes(response.authenticatorData),
    signature: encodeBytes(response.signature),
    userHandle: response.userHandle ? encodeBytes(response.userHandle) : undefined,
  });
}
