/**
 * The key backup: the account's identity seed, sealed under its password. The service keeps it for the day when
 * the user sets up a device with no other one at hand.
 */
import { aesGcmDecrypt, aesGcmEncrypt } from "./aes-gcm";
import { type Bytes, fromBase64, toBase64, utf8 } from "./bytes";
import { identityPublicKeyFromSeed } from "./device-keys";
import { KEY_BACKUP_LABEL } from "./labels";

export interface KeyBackupBlob {
  version: number;
  /** Rounds of the password's derivation. */
  iterations: number;
  /** These and the identity key are base64. */
  salt: string;
  nonce: string;
  ciphertext: string;
  identityKey: string;
}

/** The backup doesn't open: a wrong password, or a backup of another account or identity. */
export class KeyBackupPasswordError extends Error {
  override readonly name = "KeyBackupPasswordError";

  constructor() {
    super("That password doesn't open the key backup.");
  }
}

export class KeyBackupVersionError extends Error {
  override readonly name = "KeyBackupVersionError";

  constructor() {
    super("This key backup was made by a newer Vantro. Reload the page.");
  }
}

const KEY_BACKUP_VERSION = 1;
const KEY_BACKUP_ITERATIONS = 600_000;
/** A few seconds of work. The number comes from the service, and a damaged one could keep the page busy for hours. */
const MOST_ITERATIONS = 10_000_000;

export async function sealKeyBackup(
  password: string,
  accountId: string,
  seed: Bytes,
  iterations = KEY_BACKUP_ITERATIONS,
): Promise<KeyBackupBlob> {
  if (seed.length !== 32) throw new Error("an identity seed is 32 bytes");
  const identityKey = await identityPublicKeyFromSeed(seed);
  const salt = crypto.getRandomValues(new Uint8Array(16));
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const key = await deriveBackupKey(password, salt, iterations);
  const ciphertext = await aesGcmEncrypt(key, nonce, seed, keyBackupAad(accountId, identityKey));
  return {
    version: KEY_BACKUP_VERSION,
    iterations,
    salt: toBase64(salt),
    nonce: toBase64(nonce),
    ciphertext: toBase64(ciphertext),
    identityKey,
  };
}

/** Answers the seed, which the caller overwrites when done with it. */
export async function openKeyBackup(
  password: string,
  accountId: string,
  blob: KeyBackupBlob,
): Promise<Bytes> {
  if (blob.version !== KEY_BACKUP_VERSION) throw new KeyBackupVersionError();
  const seed = await decryptBackup(password, accountId, blob).catch(() => {
    throw new KeyBackupPasswordError();
  });
  try {
    if (seed.length === 32 && (await identityPublicKeyFromSeed(seed)) === blob.identityKey) return seed;
    throw new KeyBackupPasswordError();
  } catch (error) {
    seed.fill(0);
    throw error;
  }
}

async function decryptBackup(password: string, accountId: string, blob: KeyBackupBlob): Promise<Bytes> {
  const key = await deriveBackupKey(password, fromBase64(blob.salt), blob.iterations);
  const binding = keyBackupAad(accountId, blob.identityKey);
  return aesGcmDecrypt(key, fromBase64(blob.nonce), fromBase64(blob.ciphertext), binding);
}

async function deriveBackupKey(password: string, salt: Bytes, iterations: number): Promise<CryptoKey> {
  if (iterations > MOST_ITERATIONS) throw new RangeError("too many iterations");
  const material = await crypto.subtle.importKey("raw", utf8(password), "PBKDF2", false, ["deriveKey"]);
  const derivation = { name: "PBKDF2", hash: "SHA-256", salt, iterations };
  return crypto.subtle.deriveKey(derivation, material, { name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
}

/** Binds a backup to one account and one identity. */
function keyBackupAad(accountId: string, identityKey: string): Bytes {
  return utf8([KEY_BACKUP_LABEL, accountId, identityKey].join("\n"));
}
