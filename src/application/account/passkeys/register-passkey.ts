/** Adding a passkey to the signed-in account. */
import * as v from "valibot";
import type { Passkey } from "../../../../contract/accounts/account-records";
import { openRecord } from "../../../../contract/reading/record";
import { addPasskey, passkeyCreateOptions } from "../../api/account-passkeys-api";
import type { ApiOwner } from "../../api/api";
import { Descriptors, encodeBytes, encodeCredential, encodedBytes, promptForPasskey } from "./passkey-prompt";

/**
 * Asks for options, prompts, then sends the answer with the challengeId it belongs to. A prompt
 * that fails or is cancelled rejects before addPasskey, so nothing is added.
 */
export async function registerPasskey(session: ApiOwner, rpId: string, name: string): Promise<Passkey> {
  const { challengeId, options } = await passkeyCreateOptions(session, rpId);
  return addPasskey(session, challengeId, await createPasskeyCredential(options), name);
}

/**
 * Three places hold bytes as text: the challenge, the user's id and the ids of passkeys to
 * exclude. A missing exclusion list becomes an empty one.
 */
const CreationOptions = openRecord({
  challenge: encodedBytes,
  user: openRecord({ id: encodedBytes }),
  excludeCredentials: Descriptors,
});

async function createPasskeyCredential(options: object): Promise<object> {
  // Reading the options in here lets promptForPasskey translate a parse error as well, instead of
  // passing valibot's on.
  const credential = await promptForPasskey(true, async () => {
    const publicKey: unknown = v.parse(CreationOptions, options);
    return navigator.credentials.create({ publicKey: publicKey as PublicKeyCredentialCreationOptions });
  });
  const response = credential.response as AuthenticatorAttestationResponse;
  return encodeCredential(credential, {
    attestationObject: encodeBytes(response.attestationObject),
    // Not every browser tells them.
    transports: response.getTransports?.() ?? [],
  });
}
