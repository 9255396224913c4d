/**
 * Makes this browser one of the account's devices. The account's identity seed certifies the device; it is in memory
 * only while that happens, and whoever holds it overwrites it afterwards.
 */
import type { Bytes } from "../../crypto/bytes";
import {
  type DeviceKeySet,
  generateDeviceKeys,
  identityPublicKeyFromSeed,
  importIdentitySigningKey,
} from "../../crypto/device-keys";
import { encodeRecoveryKey } from "../../crypto/recovery-key";
import { deriveHistoryKeys, deriveRemindersKey } from "../../crypto/seed-keys";
import { SIGNING_TEXTS, signText } from "../../crypto/signed-texts";
import type { AccountApi } from "../api/account-api";
import type { Account } from "../records/account";
import type { DeviceRecord } from "./device-record";
import { DeviceSetupError } from "./errors";
import { saveKeyBackupIfMissing, unlockKeyBackup } from "./key-unlock";

/** A device that the service knows from now on. Keep it until it is stored: its keys exist nowhere else. */
export interface EnrolledDevice {
  device: DeviceRecord;
}

export interface NewIdentity extends EnrolledDevice {
  /** The account's recovery key. It can't be made again. */
  recoveryCode: string;
}

/** For an account without encryption keys: makes its identity, with this browser as the first device. */
export async function createIdentityAndRegister(
  accounts: AccountApi,
  account: Account,
  deviceName: string,
  password?: string,
): Promise<NewIdentity> {
  const seed = crypto.getRandomValues(new Uint8Array(32));
  try {
    // Before the identity is registered, so that no failure can come between it and its recovery key.
    const recoveryCode = await encodeRecoveryKey(seed);
    const identityKey = await identityPublicKeyFromSeed(seed);
    const keys = await generateDeviceKeys();
    const device = await enrollDevice(accounts, account, seed, identityKey, keys, deviceName, "register");
    await saveKeyBackupIfMissing(accounts, account.id, seed, password);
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
  accounts: AccountApi,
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
  const device = await enrollDevice(accounts, account, seed, identityKey, keys, deviceName, "add-device");
  await saveKeyBackupIfMissing(accounts, account.id, seed, password);
  return { device };
}

/** Takes the seed from the key backup. The code is null for accounts that need none. */
export async function addDeviceWithKeyBackup(
  accounts: AccountApi,
  account: Account,
  code: string | null,
  password: string,
  deviceName: string,
): Promise<EnrolledDevice> {
  const seed = await unlockKeyBackup(accounts, account.id, code, password);
  try {
    return await addDeviceWithSeed(accounts, account, seed, deviceName);
  } finally {
    seed.fill(0);
  }
}

async function enrollDevice(
  accounts: AccountApi,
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
  const nonce = await accounts.challenge();
  const proof = SIGNING_TEXTS.authProof(purpose, nonce, signingKey);
  const signature = await signText(keys.signing.privateKey, proof);
  const { userId, deviceId, username } = await accounts.enroll({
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
