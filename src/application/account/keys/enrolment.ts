/**
 * Makes this browser one of the account's devices. The account's identity seed certifies the device; it is in memory
 * only while that happens, and whoever holds it overwrites it afterwards.
 */
import type { Account } from "../../../../contract/accounts/account-records";
import type { Bytes } from "../../../../contract/crypto/bytes";
import {
  type DeviceKeySet,
  generateDeviceKeys,
  identityPublicKeyFromSeed,
  importIdentitySigningKey,
} from "../../../../contract/crypto/device-keys";
import { sealKeyBackup } from "../../../../contract/crypto/key-backup";
import { encodeRecoveryKey } from "../../../../contract/crypto/recovery-key";
import { deriveHistoryKeys, deriveRemindersKey } from "../../../../contract/crypto/seed-keys";
import { SIGNING_TEXTS, signText } from "../../../../contract/crypto/signed-texts";
import { challenge } from "../../api/account-sign-in-api";
import type { ApiOwner } from "../../api/api";
import { enroll } from "../../api/devices-api";
import { DeviceSetupError } from "../errors";
import type { DeviceRecord } from "./device-record";
import { holdBackup } from "./first-key-backup";
import { sealMissingBackup, unlockKeyBackup } from "./key-unlock";

/**
 * A device that the service knows from now on. Keep it until it is stored: its keys exist nowhere else. Until then its
 * session must ask the service for nothing, which would count as the device's first use.
 */
export interface EnrolledDevice {
  device: DeviceRecord;
}

export interface NewIdentity extends EnrolledDevice {
  /** The account's recovery key. It can't be made again. */
  recoveryCode: string;
}

/**
 * For an account without encryption keys: makes its identity, with this browser as the first device. All that takes
 * time comes before the registration. From then on the keys have to be kept, and the page may go at any moment.
 */
export async function createIdentityAndRegister(
  session: ApiOwner,
  account: Account,
  deviceName: string,
  password?: string,
): Promise<NewIdentity> {
  const seed = crypto.getRandomValues(new Uint8Array(32));
  try {
    const recoveryCode = await encodeRecoveryKey(seed);
    const identityKey = await identityPublicKeyFromSeed(seed);
    const keys = await generateDeviceKeys();
    const backup = password ? await sealKeyBackup(password, account.id, seed) : null;
    const device = await enrollDevice(session, account, seed, identityKey, keys, deviceName, "register");
    if (backup && password) holdBackup({ deviceId: device.deviceId, password, backup });
    return { device, recoveryCode };
  } finally {
    seed.fill(0);
  }
}

/**
 * For an account with encryption keys. The seed stays the caller's, to overwrite whatever the outcome; the device
 * keys are given when a phone has approved them.
 */
export async function addDeviceWithSeed(
  session: ApiOwner,
  account: Account,
  seed: Bytes,
  deviceName: string,
  approvedKeys?: DeviceKeySet,
  password?: string,
): Promise<EnrolledDevice> {
  const identityKey = account.identity?.identityKey;
  if (!identityKey) throw new DeviceSetupError("This account has no encryption keys yet.");
  if ((await identityPublicKeyFromSeed(seed)) !== identityKey) {
    throw new DeviceSetupError("That recovery key belongs to a different Vantro account.");
  }
  const keys = approvedKeys ?? (await generateDeviceKeys());
  const backup = password ? await sealMissingBackup(session, account.id, seed, password) : null;
  const device = await enrollDevice(session, account, seed, identityKey, keys, deviceName, "add-device");
  if (backup && password) holdBackup({ deviceId: device.deviceId, password, backup });
  return { device };
}

/** Takes the seed from the key backup. The code is null for accounts that need none. */
export async function addDeviceWithKeyBackup(
  session: ApiOwner,
  account: Account,
  code: string | null,
  password: string,
  deviceName: string,
): Promise<EnrolledDevice> {
  const seed = await unlockKeyBackup(session, account.id, code, password);
  try {
    return await addDeviceWithSeed(session, account, seed, deviceName);
  } finally {
    seed.fill(0);
  }
}

async function enrollDevice(
  session: ApiOwner,
  account: Account,
  seed: Bytes,
  identityKey: string,
  keys: DeviceKeySet,
  deviceName: string,
  purpose: "register" | "add-device",
): Promise<DeviceRecord> {
  const { signingPublic: signingKey, encryptionPublic: encryptionKey } = keys;
  const certified = SIGNING_TEXTS.deviceCert(identityKey, signingKey, encryptionKey);
  const certificate = await signText(await importIdentitySigningKey(seed), certified);
  const nonce = await challenge(session);
  const proof = SIGNING_TEXTS.authProof(purpose, nonce, signingKey);
  const signature = await signText(keys.signing.privateKey, proof);
  const { userId, deviceId, username } = await enroll(session, {
    ...(purpose === "register" && { identityKey }),
    device: { name: deviceName, signingKey, encryptionKey, certificate },
    nonce,
    signature,
  });
  return {
    userId,
    deviceId,
    username,
    identityKey,
    keys,
    history: await deriveHistoryKeys(seed, userId),
    reminders: await deriveRemindersKey(seed, userId),
    linkedAt: Date.now(),
    deviceName,
    account: { id: account.id, email: account.email },
  };
}
