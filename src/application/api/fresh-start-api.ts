/** Beginning afresh under the same account, for somebody who has lost all of its keys. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "./api";

const CodeSent = record({ email: v.string(), expiresAt: v.number() });

const FreshStart = v.variant("state", [
  /** For some minutes, this session may make the account's new keys. */
  record({ state: v.literal("granted") }),
  /** Other devices are in use. */
  record({ state: v.literal("waits"), from: v.number(), devices: v.array(v.string()) }),
]);
type FreshStart = v.InferOutput<typeof FreshStart>;

export function sendFreshStartCode({ api }: ApiOwner) {
  return api.json("POST", "/v2/account/fresh-start/code", CodeSent, { body: {} });
}

export function requestFreshStart({ api }: ApiOwner, code: string): Promise<FreshStart> {
  return api.json("POST", "/v2/account/fresh-start", FreshStart, { body: { code } });
}
