/** The devices of the signed-in account. */
import * as v from "valibot";
import { AccountDevice } from "../records/devices";
import { record } from "../records/reading";
import type { ApiOwner } from "./api";

const DevicesAnswer = record({ devices: v.array(AccountDevice) });

export async function listAccountDevices({ api }: ApiOwner): Promise<AccountDevice[]> {
  return (await api.json("GET", "/v1/devices", DevicesAnswer)).devices;
}

/** Signs the device out at once. */
export function removeDevice({ api }: ApiOwner, deviceId: string): Promise<void> {
  return api.call("DELETE", `/v1/devices/${encodeURIComponent(deviceId)}`);
}
