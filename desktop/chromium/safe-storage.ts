/**
 * Encrypts texts so that only this user can read them: under a key in the desktop's keyring or, where there is none,
 * in a file of the profile that belongs to the user alone. Each profile stays with what it began with.
 */
import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from "node:crypto";
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { SafeStorage } from "electron";
import { askTool, hasDesktopBus } from "./desktop-services";

const CIPHER = "aes-256-gcm";
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
const KEY_BYTES = 32;
/** The user may have to unlock the keyring first. */
const KEYRING_LIMIT = 60_000;

/** What the profile's key file holds: the key, or the name under which the keyring has it. */
type KeyRecord = { key: string } | { keyring: string };

let key: Buffer | null = null;
/** "unknown" stands for the file. */
let backend: ReturnType<SafeStorage["getSelectedStorageBackend"]> = "gnome_libsecret";
let prepared: Promise<void> = Promise.resolve();

export const safeStorage: Pick<
  SafeStorage,
  | "decryptString"
  | "encryptString"
  | "getSelectedStorageBackend"
  | "isAsyncEncryptionAvailable"
  | "isEncryptionAvailable"
> = {
  isEncryptionAvailable: () => key !== null,
  isAsyncEncryptionAvailable: () => prepared.then(() => key !== null),
  getSelectedStorageBackend: () => backend,

  encryptString(text) {
    if (!key) throw new Error("Encryption is not available");
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, key, nonce);
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
  },

  decryptString(sealed) {
    if (!key) throw new Error("Decryption is not available");
    const textAt = NONCE_BYTES + TAG_BYTES;
    const opener = createDecipheriv(CIPHER, key, sealed.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    });
    opener.setAuthTag(sealed.subarray(NONCE_BYTES, textAt));
    return Buffer.concat([opener.update(sealed.subarray(textAt)), opener.final()]).toString("utf8");
  },
};

/** Nobody has to wait for it: the desktop may ask the user for a password first, and the app is there meanwhile. */
export function prepareSafeStorage(profile: string): Promise<void> {
  prepared = fetchKey(profile);
  return prepared;
}

async function fetchKey(profile: string): Promise<void> {
  const path = join(profile, "storage-key.json");
  const record = (await readRecord(path)) ?? (await begin(path));
  try {
    backend = "keyring" in record ? "gnome_libsecret" : "unknown";
    key = "keyring" in record ? await keyFromKeyring(record.keyring) : Buffer.from(record.key, "base64");
  } catch (error) {
    // All that was sealed can be opened again as soon as the key is back, so nothing takes its place.
    key = null;
    console.error("Nothing can be sealed or opened in this run:", error);
  }
}

/** None when there is no key yet, or none any more: what it has sealed is lost then, and people sign in again. */
async function readRecord(path: string): Promise<KeyRecord | null> {
  try {
    return checkRecord(JSON.parse(await readFile(path, "utf8")));
  } catch (error) {
    const { code = "it is damaged" } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return null;
    // Not the whole error: the parser's would quote the key.
    console.error("The key to all that was sealed can't be read, so a new one takes its place:", code);
    await rename(path, `${path}.unreadable`).catch(() => {}); // then the new key lasts as long as this run
    return null;
  }
}

function checkRecord(record: Partial<Record<string, unknown>> | null): KeyRecord {
  if (typeof record?.keyring === "string") return { keyring: record.keyring };
  const { key } = record ?? {};
  if (typeof key === "string" && Buffer.from(key, "base64").length === KEY_BYTES) return { key };
  throw new Error("It holds no key");
}

async function begin(path: string): Promise<KeyRecord> {
  const name = randomUUID();
  const inKeyring = hasDesktopBus() && (await keyFromKeyring(name).catch(() => null)) !== null;
  const record = inKeyring ? { keyring: name } : { key: randomBytes(KEY_BYTES).toString("base64") };
  try {
    // Flushed before it takes its name: a computer that loses its power now must not find half a key.
    await writeFile(`${path}.tmp`, JSON.stringify(record), { mode: 0o600, flush: true });
    await rename(`${path}.tmp`, path);
  } catch (error) {
    console.error("What is sealed now can't be opened after this run:", error);
  }
  return record;
}

/** The keyring's key of that name, made now when it has none. A keyring that stays locked is an error. */
async function keyFromKeyring(name: string): Promise<Buffer> {
  const attributes = ["application", "vantro-desktop", "profile", name];
  const found = await askTool("secret-tool", ["search", "--unlock", ...attributes], {
    timeout: KEYRING_LIMIT,
  });
  const secret = /^secret = (\S+)$/m.exec(found)?.[1];
  if (secret) return Buffer.from(secret, "base64");
  if (found.trim() !== "") throw new Error("The keyring is locked");

  const made = randomBytes(KEY_BYTES);
  await askTool("secret-tool", ["store", "--label=Vantro secure storage", ...attributes], {
    input: made.toString("base64"),
    timeout: KEYRING_LIMIT,
  });
  return made;
}
