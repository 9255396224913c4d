/** Received files: fetched, checked and opened, and shared by all who show the same one. */
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import type { Bytes } from "../../../contract/crypto/bytes";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { beginBusy } from "../../application/busy";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { decryptAttachmentBytes } from "../cipher/attachment-crypto";
import { BlobBuilder } from "../cipher/blob-builder";
import {
  CHUNK_TAG_BYTES,
  encryptedAttachmentSize,
  importRefKey,
  isChunkSize,
} from "../cipher/chunked-format";
import { decryptChunkedStream } from "../cipher/chunked-stream";
import { decryptChunkedViaWorker } from "../cipher/cipher-client";
import { normalizeAttachmentMime, OPAQUE_TYPE, sniffAttachmentMime } from "../file-types";
import { SHARED_MAX_BYTES } from "../limits";
import { receiveCiphertext } from "./ciphertext-download";
import { AttachmentError, type TransferProgress } from "./transfer-rules";

/**
 * The largest size a reference may claim, 2 to the power of 30 bytes. It is checked before
 * anything is fetched.
 */
const DOWNLOAD_MAX_BYTES = 1_073_741_824;

export interface DownloadOptions {
  signal?: AbortSignal;
  onProgress?(progress: TransferProgress): void;
}

/**
 * Keeps promises, so whoever asks during a download joins it. The order of the map is the order of
 * age.
 */
type SharedFiles = Map<string, { file: Promise<Blob>; weight: number }>;
const sharedFiles = engineMemory((): SharedFiles => new Map());

/** Only a download that nobody follows or cancels is shared, for its end is the same to all. */
export async function downloadAttachment(
  engine: Engine,
  ref: AttachmentRef,
  onProgress?: DownloadOptions["onProgress"],
  signal?: AbortSignal,
): Promise<Blob> {
  checkRef(ref);
  if (onProgress || signal) return downloadNow(engine, ref, { onProgress, signal });
  const { id, sha256, key, nonce, chunk, size, mime } = ref;
  // Holds what decides the result, so another hash or type means another download. The file's own
  // name is left out: the same file under two names is shared.
  const name = JSON.stringify([id, sha256, key, nonce, chunk, size, mime]);
  const files = sharedFiles(engine);
  const known = files.get(name);
  if (known) return known.file;
  const file = downloadNow(engine, ref, {});
  // Without the cap, a file above the limit would be dropped by its own arrival, and others asking
  // meanwhile would fetch it again. Capped, it pushes out the rest and stays until it has loaded.
  const entry = { file, weight: Math.min(size, SHARED_MAX_BYTES) };
  files.set(name, entry);
  dropOldest(files);
  const forget = () => {
    // The entry may have been dropped and the name taken by a newer download, which must stay.
    if (files.get(name) === entry) files.delete(name);
  };
  // A file above the limit is shared only while it loads. A failure is forgotten so that the next
  // call tries again; the callers still get it from the file's own promise.
  file.then(() => size > SHARED_MAX_BYTES && forget(), forget);
  return file;
}

/**
 * Goes from the oldest entry on until the rest fits: with a limit of 100, 60 and 60 lose the first
 * and keep 60. Being used again doesn't make an entry younger. Callers that hold a dropped promise
 * still get their file.
 */
function dropOldest(files: SharedFiles): void {
  let weight = [...files.values()].reduce((sum, entry) => sum + entry.weight, 0);
  for (const [name, entry] of files) {
    if (weight <= SHARED_MAX_BYTES) return;
    files.delete(name);
    weight -= entry.weight;
  }
}

/**
 * Runs before any request, as the size decides how many bytes are expected. Fractions, NaN and
 * negative sizes are refused, while 0 passes.
 */
function checkRef({ size, chunk }: AttachmentRef): void {
  if (!Number.isSafeInteger(size) || size < 0 || size > DOWNLOAD_MAX_BYTES) {
    throw new AttachmentError("This file has an invalid size.");
  }
  if (chunk !== undefined && !isChunkSize(chunk)) {
    throw new AttachmentError("This file has an unsupported encryption format.");
  }
}

async function downloadNow(
  engine: Engine,
  ref: AttachmentRef,
  { onProgress = () => {}, signal }: DownloadOptions,
): Promise<Blob> {
  const release = beginBusy();
  const total = sealedSize(ref);
  const report = (phase: TransferProgress["phase"]) => (done: number) => onProgress({ phase, done, total });
  try {
    const ciphertext = await collect(receiveCiphertext(engine, ref.id, total, signal), report("downloading"));
    // The await keeps the busy mark until decryption has ended, and lets the catch below see its
    // failure.
    return await opened(open(ref, ciphertext, report("decrypting"), signal));
  } catch (error) {
    // After a cancellation the caller gets the reason of the signal, whatever error the stopped
    // work threw.
    signal?.throwIfAborted();
    throw error;
  } finally {
    release();
  }
}

function sealedSize({ size, chunk }: AttachmentRef): number {
  return chunk === undefined ? size + CHUNK_TAG_BYTES : encryptedAttachmentSize(size, chunk);
}

async function collect(arriving: AsyncIterable<Bytes>, onProgress: (done: number) => void): Promise<Blob> {
  const ciphertext = new BlobBuilder();
  let done = 0;
  for await (const piece of arriving) {
    ciphertext.add(piece);
    done += piece.length;
    onProgress(done);
  }
  return ciphertext.finish(OPAQUE_TYPE);
}

async function open(
  ref: AttachmentRef,
  ciphertext: Blob,
  onProgress: (done: number) => void,
  signal?: AbortSignal,
): Promise<Blob> {
  const { size, chunk, sha256 } = ref;
  onProgress(0);
  if (chunk !== undefined) {
    const file = { size, chunk, sha256, mime: normalizeAttachmentMime(ref.mime) };
    return decryptChunkedViaWorker(ciphertext, await importRefKey(ref), file, { signal, onProgress });
  }
  // A file without chunks is decrypted as a whole in memory, so its bytes can be sniffed before a
  // type is given to it.
  const bytes = await decryptAttachmentBytes(new Uint8Array(await ciphertext.arrayBuffer()), ref);
  return new Blob([bytes], {
    type: normalizeAttachmentMime(sniffAttachmentMime(bytes, ref.mime.toLowerCase())),
  });
}

/** Hands each plain piece of a large file on as soon as it has arrived. */
export async function streamAttachment(
  engine: Engine,
  ref: AttachmentRef,
  sink: (plain: Bytes) => Promise<void>,
  signal?: AbortSignal,
  onProgress: DownloadOptions["onProgress"] = () => {},
): Promise<void> {
  checkRef(ref);
  const release = beginBusy();
  const total = sealedSize(ref);
  let done = 0;
  const arriving = receiveCiphertext(engine, ref.id, total, signal);
  const take = async (plain: Bytes) => {
    // A cancelled download writes nothing further, even when a piece is already decrypted.
    signal?.throwIfAborted();
    await sink(plain);
    // The total counts sealed bytes, so the tag that was cut off this piece is added again.
    done += plain.length + CHUNK_TAG_BYTES;
    onProgress({ phase: "downloading", done, total });
  };
  try {
    // The sink may have taken pieces by the time this rejects, so the caller has to discard them.
    await opened(decryptChunkedStream(arriving, ref, take));
  } finally {
    release();
  }
}

/** What is wrong with a file in detail is for developers. */
async function opened<Value>(opening: Promise<Value>): Promise<Value> {
  try {
    return await opening;
  } catch (error) {
    // Other errors, such as those of the network or the sink, pass through unchanged.
    if (!(error instanceof AttachmentFormatError)) throw error;
    throw new AttachmentError("This file didn't pass its integrity check and wasn't opened.");
  }
}
