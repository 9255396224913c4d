/** Seals the few secrets that the service must be able to read again, under a key that lies in a file of its own. */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { holdsFiles } from "./attachments/disk";
import { ADVICE, StartFailure } from "./store/database";
import type { Store } from "./store/store";

const CIPHER = "aes-256-gcm";
const KEY_LENGTH = 32;
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

export class Vault {
  private constructor(private readonly key: Buffer) {}

  /**
   * Only a folder in which nothing is kept yet gets a new key. Records without their key can't be read, and without the
   * records the files would be cleared away, which a copy that is put back still needs.
   */
  static async open(folder: string, store: Store): Promise<Vault> {
    const file = join(folder, "vault.key");
    const hasRecords = store.hasRecords();
    const key = (await readKey(file)) ?? (hasRecords ? await finishKey(file) : null);
    if (!hasRecords && (key || holdsFiles(folder))) {
      throw new StartFailure(
        `The records in ${join(folder, "service.db")} are missing, and what lies beside them is worth nothing without them. ${ADVICE}`,
      );
    }
    if (hasRecords && !key) {
      throw new StartFailure(
        `${file} is missing, and the records beside it can't be read without it. ${ADVICE}`,
      );
    }
    if (!key) return new Vault(await makeKey(file, store));
    if (key.length === KEY_LENGTH) return new Vault(key);
    throw new StartFailure(`${file} is damaged. ${ADVICE}`);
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

/** Never in sight before it is whole, and before there is a record: a service that is killed here can start again. */
async function makeKey(file: string, store: Store): Promise<Buffer> {
  const key = randomBytes(KEY_LENGTH);
  await writeFile(`${file}.new`, key, { mode: 0o600, flush: true });
  store.table("folders").put({ id: "begun" });
  await rename(`${file}.new`, file);
  return key;
}

async function finishKey(file: string): Promise<Buffer | null> {
  const key = await readKey(`${file}.new`);
  if (key) await rename(`${file}.new`, file);
  return key;
}
