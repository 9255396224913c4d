/** Seals the few secrets that the service must be able to read again, under a key that lies in a file of its own. */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";

const CIPHER = "aes-256-gcm";
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

export class Vault {
  private constructor(private readonly key: Buffer) {}

  static async open(folder: string): Promise<Vault> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const file = join(folder, "vault.key");
    const key = await readFile(file).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== "ENOENT") throw error;
      const made = randomBytes(32);
      await writeFile(file, made, { mode: 0o600, flag: "wx" });
      return made;
    });
    return new Vault(key);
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
