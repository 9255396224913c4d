/** Beginning afresh under the same account, for somebody who has lost its password and all of its keys. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import type { DeviceRecord } from "../account/keys/device-record";
import { ApiClient, type ApiOwner } from "./api";
import { makeDeviceProof } from "./device-proof";

const CodeSent = record({ email: v.string(), expiresAt: v.number() });

const FreshStart = v.variant("state", [
  /** For some minutes, this session may make the account's new keys. */
  record({ state: v.literal("granted") }),
  record({
    state: v.literal("asked"),
    until: v.number(),
    devices: v.array(record({ name: v.string() })),
  }),
  record({ state: v.literal("refused"), by: v.string(), againAt: v.number() }),
]);
export type FreshStart = v.InferOutput<typeof FreshStart>;

const Question = record({ asked: v.nullable(record({ until: v.number() })) });

export function sendFreshStartCode({ api }: ApiOwner) {
  return api.json("POST", "/v2/account/fresh-start/code", CodeSent, { body: {} });
}

export function requestFreshStart({ api }: ApiOwner, code: string): Promise<FreshStart> {
  return api.json("POST", "/v2/account/fresh-start", FreshStart, { body: { code } });
}

/** Whether the account's other devices are asked, this one among them. It may be signed out: its key speaks for it. */
export async function freshStartQuestion(
  base: string,
  device: Pick<DeviceRecord, "deviceId" | "keys">,
  answer?: "refuse" | "allow",
): Promise<{ until: number } | null> {
  const body = { ...(await makeDeviceProof(base, device)), answer };
  return (await new ApiClient(base).json("POST", "/v1/auth/fresh-start", Question, { body })).asked;
}
