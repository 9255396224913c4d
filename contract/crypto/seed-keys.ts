/** Keys that every device of an account derives alike from the identity seed. */
import { type Bytes, utf8 } from "./bytes";
import { HISTORY_KEY_SALT, REMINDERS_KEY_SALT } from "./labels";

/** Seal the message history that the service keeps, and name its items without telling it which they are. */
export interface HistoryKeys {
  userId: string;
  enc: CryptoKey;
  tag: CryptoKey;
}

export interface RemindersKey {
  userId: string;
  key: CryptoKey;
}

export async function deriveHistoryKeys(seed: Bytes, userId: string): Promise<HistoryKeys> {
  return {
    userId,
    enc: await deriveSealingKey(seed, HISTORY_KEY_SALT, userId),
    tag: await deriveKey(
      seed,
      HISTORY_KEY_SALT,
      `tag|${userId}`,
      { name: "HMAC", hash: "SHA-256", length: 256 },
      ["sign"],
    ),
  };
}

export async function deriveRemindersKey(seed: Bytes, userId: string): Promise<RemindersKey> {
  return { userId, key: await deriveSealingKey(seed, REMINDERS_KEY_SALT, userId) };
}

function deriveSealingKey(seed: Bytes, salt: string, userId: string): Promise<CryptoKey> {
  return deriveKey(seed, salt, `enc|${userId}`, { name: "AES-GCM", length: 256 }, ["encrypt", "decrypt"]);
}

async function deriveKey(
  seed: Bytes,
  salt: string,
  info: string,
  result: AesKeyGenParams | HmacImportParams,
  usages: KeyUsage[],
): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey("raw", seed, "HKDF", false, ["deriveKey"]);
  const derivation = { name: "HKDF", hash: "SHA-256", salt: utf8(salt), info: utf8(info) };
  return crypto.subtle.deriveKey(derivation, material, result, false, usages);
}
