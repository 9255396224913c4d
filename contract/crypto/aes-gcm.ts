/** AES-256-GCM for everything that is sealed here: messages, attachments, backups. */
import type { Bytes } from "./bytes";

/** Sealed data that doesn't have its proper form or fails its check; the message names which check. */
export class AttachmentFormatError extends Error {
  override readonly name = "AttachmentFormatError";
}

/**
 * The ciphertext with its tag. A raw key is imported for this one operation. With a key object the data has been taken
 * over when the call returns, so the caller may fill its buffer anew while the cipher still works.
 */
export async function aesGcmEncrypt(
  key: CryptoKey | Bytes,
  iv: Bytes,
  data: BufferSource,
  additionalData?: Bytes,
): Promise<Bytes> {
  const ready = key instanceof Uint8Array ? await importRawKey(key, "encrypt") : key;
  return new Uint8Array(await crypto.subtle.encrypt(parameters(iv, additionalData), ready, data));
}

/** Fails when the tag doesn't hold. It takes its data over as `aesGcmEncrypt` does. */
export async function aesGcmDecrypt(
  key: CryptoKey | Bytes,
  iv: Bytes,
  data: BufferSource,
  additionalData?: Bytes,
): Promise<Bytes> {
  const ready = key instanceof Uint8Array ? await importRawKey(key, "decrypt") : key;
  return new Uint8Array(await crypto.subtle.decrypt(parameters(iv, additionalData), ready, data));
}

function parameters(iv: Bytes, additionalData?: Bytes): AesGcmParams {
  return { name: "AES-GCM", iv, ...(additionalData && { additionalData }) };
}

async function importRawKey(key: Bytes, usage: "encrypt" | "decrypt"): Promise<CryptoKey> {
  if (key.length !== 32) throw new AttachmentFormatError("AES-256 key must be 32 bytes");
  return crypto.subtle.importKey("raw", key, "AES-GCM", false, [usage]);
}
