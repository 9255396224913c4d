/** What makes this browser one of the account's devices: its ids, its keys and the keys of sealed history. */
import * as v from "valibot";
import { fromBase64 } from "../../../../contract/crypto/bytes";
import {
  type DeviceKeySet,
  importEncryptionPublicKey,
  importSigningPublicKey,
  unwrapSealedPrivateKey,
} from "../../../../contract/crypto/device-keys";
import type { HistoryKeys, RemindersKey } from "../../../../contract/crypto/seed-keys";
import { isJsonObject, lenientAbsent, openRecord, record } from "../../../../contract/reading/record";
import { ReadableError } from "../../readable-error";
import { storedBytes, storedKey } from "../../storage/database";

export interface DeviceRecord {
  userId: string;
  deviceId: string;
  username: string;
  /** Base64, like all public keys. */
  identityKey: string;
  keys: DeviceKeySet;
  /** Absent on devices that were enrolled without the identity seed, until the user unlocks them. */
  history?: HistoryKeys;
  reminders?: RemindersKey;
  linkedAt: number;
  deviceName: string;
  /** Absent on devices that sign in with their key alone. */
  account?: { id: string; email: string };
}

const storedPair = v.custom<CryptoKeyPair>(
  (value) => isJsonObject(value) && v.is(storedKey, value.publicKey) && v.is(storedKey, value.privateKey),
);
const sealedKey = record({ wrappingKey: storedKey, iv: storedBytes, wrapped: storedBytes });

const StoredDevice = openRecord({
  userId: v.string(),
  deviceId: v.string(),
  username: v.string(),
  identityKey: v.string(),
  keys: record({
    /** Null where the browser can't store the pair and its private key is kept sealed. */
    signing: v.nullable(storedPair),
    encryption: v.nullable(storedPair),
    signingPublic: v.string(),
    encryptionPublic: v.string(),
    sealedSigning: v.optional(sealedKey),
    sealedEncryption: v.optional(sealedKey),
  }),
  history: lenientAbsent(record({ userId: v.string(), enc: storedKey, tag: storedKey })),
  reminders: lenientAbsent(record({ userId: v.string(), key: storedKey })),
  linkedAt: v.number(),
  deviceName: v.string(),
  account: v.optional(record({ id: v.string(), email: v.string() })),
});

/** The form in which the database can hold the record. */
export function sealDeviceRecord(device: DeviceRecord) {
  const { keys } = device;
  return {
    ...device,
    keys: {
      ...keys,
      signing: keys.sealedSigning ? null : keys.signing,
      encryption: keys.sealedEncryption ? null : keys.encryption,
    },
  };
}

/**
 * There is a record, and it can't be read: perhaps a newer version has written it. Nothing may take its place, because
 * its keys exist nowhere else.
 */
export class UnreadableDeviceError extends ReadableError {
  override readonly name = "UnreadableDeviceError";

  constructor(cause?: unknown) {
    super("Vantro can't read this account's keys on this computer.", { cause });
  }
}

/** Null when nothing is stored. */
export async function openDeviceRecord(stored: unknown): Promise<DeviceRecord | null> {
  if (stored === undefined) return null;
  const { success, output: device, issues } = v.safeParse(StoredDevice, stored);
  if (!success) throw new UnreadableDeviceError(issues);
  const keys = await openKeys(device.keys).catch((error) => {
    throw new UnreadableDeviceError(error);
  });
  return { ...device, keys };
}

async function openKeys(keys: v.InferOutput<typeof StoredDevice>["keys"]): Promise<DeviceKeySet> {
  const signing = keys.sealedSigning
    ? {
        privateKey: await unwrapSealedPrivateKey("Ed25519", keys.sealedSigning),
        publicKey: await importSigningPublicKey(fromBase64(keys.signingPublic)),
      }
    : keys.signing;
  const encryption = keys.sealedEncryption
    ? {
        privateKey: await unwrapSealedPrivateKey("X25519", keys.sealedEncryption),
        publicKey: await importEncryptionPublicKey(fromBase64(keys.encryptionPublic)),
      }
    : keys.encryption;
  if (!signing || !encryption) throw new Error("A key pair is missing");
  return { ...keys, signing, encryption };
}
