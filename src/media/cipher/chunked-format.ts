/**
 * The form in which large files are sealed: in chunks, one after another without a header. Each chunk is bound to its
 * place and the last one to being the last, so none can be swapped, left out or added.
 */
import { AttachmentFormatError, aesGcmDecrypt, aesGcmEncrypt } from "../../../contract/crypto/aes-gcm";
import { type Bytes, fromBase64, joinBytes, utf8 } from "../../../contract/crypto/bytes";
import { CHUNK_AAD_LABEL } from "../../../contract/crypto/labels";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { DEFAULT_CHUNK_BYTES } from "../limits";

export const CHUNK_TAG_BYTES = 16;
const MIN_CHUNK_BYTES = 1024;
const MAX_CHUNK_BYTES = 16_777_216;

const LABEL = utf8(CHUNK_AAD_LABEL);

export interface AttachmentKey {
  key: CryptoKey;
  /** From which each chunk's own nonce is made. */
  nonce: Bytes;
}

export async function importAttachmentKey(
  rawKey: Bytes,
  nonce: Bytes,
  usage: "encrypt" | "decrypt",
): Promise<AttachmentKey> {
  if (rawKey.length !== 32 || nonce.length !== 12) throw invalidKey();
  return { key: await crypto.subtle.importKey("raw", rawKey, "AES-GCM", false, [usage]), nonce };
}

/** For opening the file that a message refers to. */
export async function importRefKey(ref: Pick<AttachmentRef, "key" | "nonce">): Promise<AttachmentKey> {
  const rawKey = readBase64(ref.key);
  try {
    return await importAttachmentKey(rawKey, readBase64(ref.nonce), "decrypt");
  } finally {
    rawKey.fill(0);
  }
}

function readBase64(text: string): Bytes {
  try {
    return fromBase64(text);
  } catch {
    throw invalidKey();
  }
}

function invalidKey(): AttachmentFormatError {
  return new AttachmentFormatError("attachment key or nonce invalid");
}

export function isChunkSize(chunk: number): boolean {
  return Number.isInteger(chunk) && chunk >= MIN_CHUNK_BYTES && chunk <= MAX_CHUNK_BYTES;
}

export function checkChunkSize(chunk: number): void {
  if (!isChunkSize(chunk)) throw new AttachmentFormatError("attachment chunk size not supported");
}

/** An empty file has one chunk too. */
export function chunkCount(size: number, chunk: number): number {
  return Math.max(1, Math.ceil(size / chunk));
}

export function encryptedAttachmentSize(size: number, chunk = DEFAULT_CHUNK_BYTES): number {
  return size + CHUNK_TAG_BYTES * chunkCount(size, chunk);
}

function chunkNonce(base: Bytes, index: number): Bytes {
  const nonce = base.slice();
  const view = new DataView(nonce.buffer);
  view.setUint32(8, view.getUint32(8) ^ index);
  return nonce;
}

function chunkAad(index: number, isLast: boolean): Bytes {
  const place = new DataView(new ArrayBuffer(5));
  place.setUint32(0, index);
  place.setUint8(4, isLast ? 1 : 0);
  return joinBytes(LABEL, new Uint8Array(place.buffer));
}

export function sealChunk(
  { key, nonce }: AttachmentKey,
  plain: Bytes,
  index: number,
  isLast: boolean,
): Promise<Bytes> {
  return aesGcmEncrypt(key, chunkNonce(nonce, index), plain, chunkAad(index, isLast));
}

export async function openChunk(
  { key, nonce }: AttachmentKey,
  sealed: Bytes,
  index: number,
  isLast: boolean,
): Promise<Bytes> {
  try {
    return await aesGcmDecrypt(key, chunkNonce(nonce, index), sealed, chunkAad(index, isLast));
  } catch {
    throw new AttachmentFormatError("attachment decryption failed");
  }
}
