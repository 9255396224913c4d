/** Seals the few secrets that the service must be able to read again, under a key that lies in a file of its own. */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ADVICE, StartFailure } from "./store/database";
import type { Store } from "./store/store";
import { syncFolder } from "./store/syncing";

const CIPHER = "aes-256-gcm";
const KEY_LENGTH = 32;
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

export class Vault {
  private constructor(private readonly key: Buffer) {}

  /** Only a folder without records gets a new key: they can't be read without theirs. */
  static async open(folder: string, store: Store): Promise<Vault> {
    const file = join(folder, "vault.key");
    const key = await readKey(file);
    if (key?.length === KEY_LENGTH) return new Vault(key);
    if (key) throw new StartFailure(`${file} is damaged. ${ADVICE}`);
    if (!store.hasRecords()) return new Vault(await makeKey(folder, file));
    throw new StartFailure(
      `${file} is missing, and the records beside it can't be read without it. ${ADVICE}`,
    );
  }

  seal(text: string): string {
    const iv = randomBytes(IV_LENGTH);
    const cipher = createCipheriv(CIPHER, this.key, iv);
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), sealed]).toString("base64");
  }

  open(text: string): string {
    const bytes = Buffer.from(text, "base64");
    const decipher = createDecipheriv(CIPHER, this.key, bytes.subarray(0, IV_LENGTH));
    decipher.setAuthTag(bytes.subarray(IV_LENGTH, IV_LENGTH + TAG_LENGTH));
    const opened = [decipher.update(bytes.subarray(IV_LENGTH + TAG_LENGTH)), decipher.final()];
    return Buffer.concat(opened).toString("utf8");
  }
}

function readKey(file: string): Promise<Buffer | null> {
  return readFile(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT") throw error;
    return null;
  });
}

/** Never in sight before it is whole, and on the disk before the first record. */
async function makeKey(folder: string, file: string): Promise<Buffer> {
  const key = randomBytes(KEY_LENGTH);
  await writeFile(`${file}.new`, key, { mode: 0o600, flush: true });
  await rename(`${file}.new`, file);
  await syncFolder(folder);
  return key;
}
