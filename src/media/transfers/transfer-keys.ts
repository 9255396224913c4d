/**
 * Keeps the keys of files that wait to be sent. What is kept of a transfer holds them only sealed, under a key that
 * can't leave this browser.
 */
import { aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { fromBase64, toBase64, utf8 } from "../../../contract/crypto/bytes";
import { TRANSFER_KEY_LABEL } from "../../../contract/crypto/labels";
import type { LocalStore } from "../../application/storage/local-store";
import { AttachmentError } from "./transfer-rules";

const STORE_KEY = "transfer-wrap-key";
const LABEL = utf8(TRANSFER_KEY_LABEL);

/** Both Base64. */
export interface SealedKey {
  iv: string;
  wrapped: string;
}

export class TransferKeys {
  private wrappingKey: Promise<CryptoKey> | null = null;

  constructor(private readonly store: Pick<LocalStore, "getValue" | "setValue">) {}

  async seal(key: string): Promise<SealedKey> {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const wrapped = await aesGcmEncrypt(await this.ownKey(), iv, fromBase64(key), LABEL);
    return { iv: toBase64(iv), wrapped: toBase64(wrapped) };
  }

  async open({ iv, wrapped }: SealedKey): Promise<string> {
    try {
      return toBase64(await aesGcmDecrypt(await this.ownKey(), fromBase64(iv), fromBase64(wrapped), LABEL));
    } catch {
      throw new AttachmentError("This transfer can't continue on this computer. Send the files again.");
    }
  }

  /** Two files at the same time must not make two keys. */
  private ownKey(): Promise<CryptoKey> {
    this.wrappingKey ??= this.readOrMakeKey();
    return this.wrappingKey;
  }

  private async readOrMakeKey(): Promise<CryptoKey> {
    const known = await this.store.getValue(STORE_KEY);
    if (known instanceof CryptoKey) return known;
    const made = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    await this.store.setValue(STORE_KEY, made);
    return made;
  }
}
