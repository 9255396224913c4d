/** Every file is sealed on the device under a key of its own, and checked against its hash before it is opened. */
import { AttachmentFormatError, aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { type Bytes, fromBase64, joinBytes, toBase64 } from "../../../contract/crypto/bytes";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { DEFAULT_CHUNK_BYTES, SINGLE_SHOT_MAX_BYTES } from "../limits";
import { throwIfUploadCancelled, UploadCancelled } from "../transfers/transfer-rules";
import { CipherCancelled, checkIntegrity, sha256Of } from "./chunked-cipher";
import {
  type AttachmentKey,
  CHUNK_TAG_BYTES,
  checkChunkSize,
  importAttachmentKey,
  importRefKey,
  openChunk,
} from "./chunked-format";
import { type CipherOptions, encryptChunkedViaWorker } from "./cipher-client";

/** Key, nonce and hash are Base64, as a message carries them. */
export interface EncryptedFile {
  ciphertext: Blob;
  key: string;
  nonce: string;
  /** Of the ciphertext. */
  sha256: string;
  /** Absent when it was sealed in one piece. */
  chunk?: number;
}

/** Seals a file in the form that its size asks for. `onProgress` hears only of large ones. */
export async function encryptFile(file: Blob, options: CipherOptions = {}): Promise<EncryptedFile> {
  if (file.size > SINGLE_SHOT_MAX_BYTES) return encryptAttachmentChunked(file, options);
  const { ciphertext, ...sealed } = await encryptAttachmentSingleShot(
    new Uint8Array(await file.arrayBuffer()),
  );
  return { ciphertext: new Blob([ciphertext]), ...sealed };
}

export async function encryptAttachmentSingleShot(bytes: Bytes) {
  const { rawKey, nonce } = newKey();
  try {
    const ciphertext = await aesGcmEncrypt(rawKey, nonce, bytes);
    const sha256 = await sha256Of(ciphertext);
    return { ciphertext, key: toBase64(rawKey), nonce: toBase64(nonce), sha256 };
  } finally {
    rawKey.fill(0);
  }
}

export async function encryptAttachmentChunked(file: Blob, options: CipherOptions): Promise<EncryptedFile> {
  const { rawKey, nonce } = newKey();
  const chunk = DEFAULT_CHUNK_BYTES;
  try {
    const key = await importAttachmentKey(rawKey, nonce, "encrypt");
    const { blob, sha256 } = await encryptChunkedViaWorker(file, key, chunk, options);
    return { ciphertext: blob, key: toBase64(rawKey), nonce: toBase64(nonce), sha256, chunk };
  } catch (error) {
    if (error instanceof CipherCancelled) throw new UploadCancelled();
    throwIfUploadCancelled(options.signal);
    throw error;
  } finally {
    rawKey.fill(0);
  }
}

function newKey() {
  const rawKey = crypto.getRandomValues(new Uint8Array(32));
  return { rawKey, nonce: crypto.getRandomValues(new Uint8Array(12)) };
}

/** Opens a file that has been received whole. Every failure is an `AttachmentFormatError`. */
export async function decryptAttachmentBytes(ciphertext: Bytes, ref: AttachmentRef): Promise<Bytes> {
  checkIntegrity(await sha256Of(ciphertext), ref.sha256);
  try {
    if (fromBase64(ref.nonce).length !== 12) throw new AttachmentFormatError("attachment nonce invalid");
    const key = await importRefKey(ref);
    if (ref.chunk === undefined) return await aesGcmDecrypt(key.key, key.nonce, ciphertext);
    return await openChunks(ciphertext, key, ref.chunk);
  } catch (error) {
    if (error instanceof AttachmentFormatError) throw error;
    throw new AttachmentFormatError("attachment decryption failed");
  }
}

async function openChunks(ciphertext: Bytes, key: AttachmentKey, chunk: number): Promise<Bytes> {
  checkChunkSize(chunk);
  const pieceBytes = chunk + CHUNK_TAG_BYTES;
  // Without any piece there is no last one, whose mark says that nothing was cut off.
  const count = Math.max(1, Math.ceil(ciphertext.length / pieceBytes));
  const pieces = Array.from({ length: count }, (_, index) => {
    const piece = ciphertext.subarray(index * pieceBytes, (index + 1) * pieceBytes);
    return openChunk(key, piece, index, index === count - 1);
  });
  return joinBytes(...(await Promise.all(pieces)));
}
