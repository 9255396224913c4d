/** Signing the account in again from a browser that is one of its devices. */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { SIGNING_TEXTS, signText } from "../../../contract/crypto/signed-texts";
import type { DeviceRecord } from "../account/keys/device-record";
import { ReadableError } from "../readable-error";
import { challenge, type DeviceProof, login } from "./account-sign-in-api";
import { ApiClient, type ApiOwner } from "./api";

/** Each proof is good for one request. */
export function makeDeviceProof(
  base: string,
  device: Pick<DeviceRecord, "deviceId" | "keys">,
): Promise<DeviceProof> {
  return proveDevice({ api: new ApiClient(base) }, device);
}

async function proveDevice(
  service: ApiOwner,
  { deviceId, keys }: Pick<DeviceRecord, "deviceId" | "keys">,
): Promise<DeviceProof> {
  const nonce = await challenge(service);
  const text = SIGNING_TEXTS.authProof("login", nonce, keys.signingPublic);
  return { deviceId, nonce, signature: await signText(keys.signing.privateKey, text) };
}

/** Without an address it signs in with the one that the device knows. */
export async function signInWithDeviceProof(
  base: string,
  device: DeviceRecord,
  password: string,
  email?: string,
  totpCode?: string,
): Promise<SessionGrant> {
  if (!device.account) throw new ReadableError("This computer isn't signed in with a Vantro account.");
  const service = { api: new ApiClient(base) };
  const proof = await proveDevice(service, device);
  return login(service, email || device.account.email, password, device.deviceName, proof, totpCode);
}
