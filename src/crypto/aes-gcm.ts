/** AES-256-GCM for everything that is sealed here: messages, attachments, backups. */
import type { Bytes } from "./bytes";

/** Sealed data that doesn't have its proper form or fails its check; the message names which check. */
export class AttachmentFormatError extends Error {
  override readonly name = "AttachmentFormatError";
}

/** The ciphertext with its tag. A raw key is imported for this one operation. */
export async function aesGcmEncrypt(
  key: CryptoKey | Bytes,
  iv: Bytes,
  data: BufferSource,
  additionalData?: Bytes,
): Promise<Bytes> {
  const sealed = await crypto.subtle.encrypt(
    parameters(iv, additionalData),
    await keyOf(key, "encrypt"),
    data,
  );
  return new Uint8Array(sealed);
}

/** Fails when the tag doesn't hold. */
export async function aesGcmDecrypt(
  key: CryptoKey | Bytes,
  iv: Bytes,
  data: BufferSource,
  additionalData?: Bytes,
): Promise<Bytes> {
  const opened = await crypto.subtle.decrypt(
    parameters(iv, additionalData),
    await keyOf(key, "decrypt"),
    data,
  );
  return new Uint8Array(opened);
}

function parameters(iv: Bytes, additionalData?: Bytes): AesGcmParams {
  return { name: "AES-GCM", iv, ...(additionalData && { additionalData }) };
}

async function keyOf(key: CryptoKey | Bytes, usage: "encrypt" | "decrypt"): Promise<CryptoKey> {
  if (!(key instanceof Uint8Array)) return key;
  if (key.length !== 32) throw new AttachmentFormatError("AES-256 key must be 32 bytes");
  return crypto.subtle.importKey("raw", key, "AES-GCM", false, [usage]);
}
