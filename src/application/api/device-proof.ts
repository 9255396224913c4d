/** Signing the account in again from a browser that is one of its devices. */
import { SIGNING_TEXTS, signText } from "../../crypto/signed-texts";
import type { DeviceRecord } from "../account/device-record";
import type { SessionGrant } from "../records/account";
import { AccountApi, type DeviceProof } from "./account-api";

/** Each proof is good for one request. */
export async function makeDeviceProof(
  base: string,
  { deviceId, keys }: Pick<DeviceRecord, "deviceId" | "keys">,
): Promise<DeviceProof> {
  const nonce = await AccountApi.anonymous(base).challenge();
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
  if (!device.account) throw new Error("This browser isn't signed in with a Vantro account.");
  const proof = await makeDeviceProof(base, device);
  const address = email || device.account.email;
  return AccountApi.anonymous(base).login(address, password, device.deviceName, proof, totpCode);
}
