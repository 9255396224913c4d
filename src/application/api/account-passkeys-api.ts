/** The passkeys of the signed-in account. */
import * as v from "valibot";
import { Passkey } from "../../../contract/accounts/account-records";
import { record } from "../../../contract/reading/record";
import { Done, PasskeyChallenge } from "./account-answers";
import type { ApiOwner } from "./api";
import { path } from "./path";

/**
 * Whether passkeys are available is told apart from the list, so an empty list can mean that there
 * are none yet.
 */
const Passkeys = record({ available: v.boolean(), passkeys: v.array(Passkey) });
const AddedPasskey = record({ passkey: Passkey });

export function passkeys({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/passkeys", Passkeys);
}

/**
 * First step of adding a passkey: the challengeId in the answer has to be handed to addPasskey
 * with what the authenticator returned.
 */
export function passkeyCreateOptions({ api }: ApiOwner, rpId: string) {
  return api.json("POST", "/v2/account/passkeys/options", PasskeyChallenge, { body: { rpId } });
}

export async function addPasskey(
  { api }: ApiOwner,
  challengeId: string,
  response: object,
  name: string,
): Promise<Passkey> {
  const body = { challengeId, response, name };
  return (await api.json("POST", "/v2/account/passkeys", AddedPasskey, { body })).passkey;
}

export function removePasskey({ api }: ApiOwner, id: string) {
  // The id is escaped, so "a/../b" becomes "a%2F..%2Fb" and can't reach another path.
  return api.json("DELETE", path`/v2/account/passkeys/${id}`, Done);
}
