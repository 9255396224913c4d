/**
 * Seals and opens large files chunk by chunk. The cipher's worker and, where there is none, the page itself run these
 * very functions.
 */
import { sha256 as incrementalSha256 } from "@noble/hashes/sha2.js";
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import { type Bytes, toBase64 } from "../../../contract/crypto/bytes";
import { HELD_MAX_BYTES } from "../limits";
import { openCiphertextStore } from "../transfers/ciphertext-store";
import { BlobBuilder } from "./blob-builder";
import {
  type AttachmentKey,
  CHUNK_TAG_BYTES,
  checkChunkSize,
  chunkCount,
  encryptedAttachmentSize,
  openChunk,
  sealChunk,
} from "./chunked-format";
import { piecesOfFile } from "./pieces";

/** While one is hashed here, the others are read and go through the cipher beside it. */
const CHUNKS_AT_ONCE = 4;

export class CipherCancelled extends Error {
  override readonly name = "CipherCancelled";

  constructor() {
    super("cancelled");
  }
}

/** What a running job tells, and is told, while it works. */
export interface CipherJob {
  /** Bytes of the ciphertext. */
  onProgress(done: number): void;
  isCancelled(): boolean;
}

export interface SealedFile {
  blob: Blob;
  /** Base64, of the ciphertext. */
  sha256: string;
}

export interface AnnouncedFile {
  /** Of the plain file. */
  size: number;
  chunk: number;
  sha256: string;
}

export async function encryptChunks(
  file: Blob,
  key: AttachmentKey,
  chunk: number,
  job: CipherJob,
): Promise<SealedFile> {
  checkChunkSize(chunk);
  const size = encryptedAttachmentSize(file.size, chunk);
  const last = chunkCount(file.size, chunk) - 1;
  const hash = size > HELD_MAX_BYTES ? incrementalSha256.create() : null;
  const store = await openCiphertextStore(size);
  try {
    let done = 0;
    const seal = (piece: Bytes, index: number) => sealChunk(key, piece, index, index === last);
    for await (const sealed of fewAtOnce(plainPieces(file, chunk), seal, job)) {
      hash?.update(sealed);
      store.add(sealed);
      done += sealed.length;
      job.onProgress(done);
    }
    if (done !== size) throw new Error("The file changed while it was read");
    const blob = await store.finish();
    return { blob, sha256: hash ? toBase64(hash.digest()) : await sha256Of(blob) };
  } catch (error) {
    await store.drop();
    throw error;
  }
}

/** An empty file is one empty chunk. */
async function* plainPieces(file: Blob, chunk: number): AsyncGenerator<Bytes> {
  if (file.size === 0) yield new Uint8Array();
  else yield* piecesOfFile(file, chunk);
}

/** Nothing is opened of a small file that isn't whole; of a large one nothing is handed out. */
export async function decryptChunks(
  ciphertext: Blob,
  key: AttachmentKey,
  { size, chunk, sha256, mime }: AnnouncedFile & { mime: string },
  job: CipherJob,
): Promise<Blob> {
  checkChunkSize(chunk);
  const announced = encryptedAttachmentSize(size, chunk);
  if (ciphertext.size < announced) throw new AttachmentFormatError("attachment truncated");
  if (ciphertext.size > announced) throw new AttachmentFormatError("attachment longer than announced");
  const hash = announced > HELD_MAX_BYTES ? incrementalSha256.create() : null;
  if (!hash) checkIntegrity(await sha256Of(ciphertext), sha256);

  const last = chunkCount(size, chunk) - 1;
  const open = (piece: Bytes, index: number) => {
    hash?.update(piece);
    return openChunk(key, piece, index, index === last);
  };
  const file = new BlobBuilder();
  let done = 0;
  const pieces = piecesOfFile(ciphertext, chunk + CHUNK_TAG_BYTES);
  for await (const opened of fewAtOnce(pieces, open, job)) {
    file.add(opened);
    done += opened.length + CHUNK_TAG_BYTES;
    job.onProgress(done);
  }
  if (hash) checkIntegrity(toBase64(hash.digest()), sha256);
  return file.finish(mime);
}

/** Works on a few pieces at a time and hands the results out in order. */
async function* fewAtOnce(
  pieces: AsyncIterable<Bytes>,
  work: (piece: Bytes, index: number) => Promise<Bytes>,
  { isCancelled }: CipherJob,
): AsyncGenerator<Bytes> {
  const running: Promise<Bytes>[] = [];
  let index = 0;
  for await (const piece of pieces) {
    if (isCancelled()) throw new CipherCancelled();
    const result = work(piece, index);
    // Of a job that stops early, nobody asks what became of the rest.
    result.catch(() => {});
    running.push(result);
    index++;
    if (running.length === CHUNKS_AT_ONCE) yield* running.splice(0, 1);
  }
  yield* running;
}

export async function sha256Of(data: Blob | Bytes): Promise<string> {
  const bytes = data instanceof Uint8Array ? data : await data.arrayBuffer();
  return toBase64(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
}

export function checkIntegrity(found: string, announced: string): void {
  if (found !== announced) throw new AttachmentFormatError("attachment integrity check failed");
}
