/** The devices of the signed-in account. */
import * as v from "valibot";
import { EnrollResult } from "../../../contract/accounts/account-records";
import { AccountDevice } from "../../../contract/accounts/device-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "./api";
import { path } from "./path";

const DevicesAnswer = record({ devices: v.array(AccountDevice) });

export interface EnrollRequest {
  /** Only an account's first device sends it: it makes the account's identity. */
  identityKey?: string;
  device: { name: string; signingKey: string; encryptionKey: string; certificate: string };
  nonce: string;
  signature: string;
}

/** Makes this browser one of the account's devices. */
export function enroll({ api }: ApiOwner, body: EnrollRequest): Promise<EnrollResult> {
  return api.json("POST", "/v2/account/devices", EnrollResult, { body });
}

export async function listAccountDevices({ api }: ApiOwner): Promise<AccountDevice[]> {
  return (await api.json("GET", "/v1/devices", DevicesAnswer)).devices;
}

/** Signs the device out at once. */
export function removeDevice({ api }: ApiOwner, deviceId: string): Promise<void> {
  return api.call("DELETE", path`/v1/devices/${deviceId}`);
}
