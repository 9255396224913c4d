/** Uploads files at once, for what needs no job in the background, such as a message that is forwarded. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { SendableBytes } from "../../application/api/api";
import { withQuery } from "../../application/api/path";
import { beginBusy } from "../../application/busy";
import type { Engine } from "../../application/engine/engine";
import { encryptAttachmentChunked, encryptAttachmentSingleShot } from "../cipher/attachment-crypto";
import { encryptedAttachmentSize } from "../cipher/chunked-format";
import { SINGLE_SHOT_MAX_BYTES } from "../limits";
import { withoutMetadata } from "../metadata/without-metadata";
import { discardCiphertext } from "./ciphertext-store";
import {
  checkFiles,
  isReadable,
  maxAttachmentBytes,
  type OutgoingFile,
  refOf,
  thumbnailRefOf,
} from "./outgoing-file";
import { sniffFile } from "./prepare-upload-file";
import { makePreviewThumbnail } from "./preview-thumbnail";
import {
  AttachmentError,
  isOutOfRoom,
  type TransferProgress,
  throwIfUploadCancelled,
} from "./transfer-rules";
import { type UploadCheckpoint, uploadCiphertext } from "./upload";
import { discardUpload, UploadResult } from "./upload-api";

/**
 * Both are optional: without a signal the uploads can't be cancelled by the caller.
 */
export interface SendingOptions {
  /** Only large files take long enough to tell. */
  onProgress?(fileName: string, progress: TransferProgress): void;
  signal?: AbortSignal;
}

/**
 * Called after a file and its preview are both dealt with, with the count so far and the total.
 */
type FileDone = (done: number, all: number) => void;

/** Uploads the files one after another and answers what a message says of them. */
export async function uploadAttachments(
  engine: Engine,
  conversationId: string,
  files: readonly OutgoingFile[],
  onFileDone: FileDone = () => {},
  options: SendingOptions = {},
): Promise<AttachmentRef[]> {
  throwIfUploadCancelled(options.signal);
  const limit = maxAttachmentBytes(engine);
  // All files are checked before the first upload, so one that is refused costs no traffic for the
  // others.
  checkFiles(files, limit, `${decimalSize(limit)}, the most this server accepts per file`);
  // Held across all files and given back in the finally block, whether the sending succeeds, fails
  // or is cancelled.
  const release = beginBusy();
  try {
    // Filled in the order of the files. If one file fails, the whole call rejects and no partial
    // list is returned.
    const refs: AttachmentRef[] = [];
    for (const file of files) {
      // A failure to read the first bytes is reported as a file that changed since it was chosen.
      const type = await sniffFile(file.source, file.type).catch(() => {
        throw changedFile(file);
      });
      // The route follows the size before metadata is removed; both functions take the same
      // arguments and answer with the same kind of reference.
      const send = file.size > SINGLE_SHOT_MAX_BYTES ? uploadChunkedFile : uploadSmallFile;
      const source = await withoutMetadata(new File([file.source], file.name, { type }));
      // Type and size must describe the cleaned source: uploadSmallFile compares the bytes it
      // reads with this size, and the old one would make it report a changed file.
      const clean = { ...file, type, source, size: source.size };
      const ref = await send(engine, conversationId, clean, options);
      // The preview comes after its file and adds its fields to the reference, or none when
      // sendPreview answers with an empty object.
      refs.push({ ...ref, ...(await sendPreview(engine, conversationId, clean, options)) });
      onFileDone(refs.length, files.length);
    }
    return refs;
  } catch (error) {
    // Once the signal is aborted, the caller gets the cancellation and not whatever error the
    // abort set off on its way.
    throwIfUploadCancelled(options.signal);
    throw error;
  } finally {
    release();
  }
}

/** A forwarded picture looks like the one that was sent in the background. */
async function sendPreview(
  engine: Engine,
  conversationId: string,
  { name, source, voiceDurationMs }: OutgoingFile,
  options: SendingOptions,
): Promise<Partial<AttachmentRef>> {
  // A voice message has a duration and gets no preview; zero counts as a duration too.
  if (voiceDurationMs !== undefined) return {};
  const made = await makePreviewThumbnail(source, name, options.signal ?? engine.live);
  if (!made) return {};
  const { file, ...shape } = made;
  // The shape can be known without a preview file; then width and height are still sent.
  if (!file) return shape;
  const preview = { name: file.name, type: file.type, size: file.size, lastModified: 0, source: file };
  try {
    const sent = await uploadSmallFile(engine, conversationId, preview, options);
    return { ...shape, thumbnail: thumbnailRefOf(sent) };
  } catch (error) {
    // Only a lack of room is forgiven, and the message then goes without a thumbnail. Any other
    // failure, a cancellation included, ends the whole sending.
    if (!isOutOfRoom(error)) throw error;
    return shape;
  }
}

async function uploadSmallFile(
  { api }: Engine,
  conversationId: string,
  file: OutgoingFile,
  { signal }: SendingOptions,
): Promise<AttachmentRef> {
  // A failed read turns into zero bytes, so for a file that isn't empty the length check below
  // reports it as changed.
  const bytes = new Uint8Array(await file.source.arrayBuffer().catch(() => new ArrayBuffer()));
  if (bytes.length !== file.size) throw changedFile(file);
  const { ciphertext, ...sealed } = await encryptAttachmentSingleShot(bytes);
  const address = withQuery("/v1/attachments", { conversationId });
  const raw = ciphertext as Uint8Array as SendableBytes;
  const { id } = await api.json("POST", address, UploadResult, { raw, signal });
  // The reference joins the server's id with what sealing returned beside the ciphertext.
  return refOf(file, id, sealed);
}

async function uploadChunkedFile(
  engine: Engine,
  conversationId: string,
  file: OutgoingFile,
  { onProgress, signal }: SendingOptions,
): Promise<AttachmentRef> {
  // The encrypted size is the total for both phases, hashing and uploading.
  const total = encryptedAttachmentSize(file.size);
  const report = (phase: TransferProgress["phase"]) => (done: number) =>
    onProgress?.(file.name, { phase, done, total });
  const sealing = encryptAttachmentChunked(file.source, { signal, onProgress: report("hashing") });
  // Sealing can fail because the source is no longer readable. Reading it again tells the cases
  // apart: a readable file keeps the original error, any other is reported as changed.
  const { ciphertext, ...sealed } = await sealing.catch(async (error) => {
    throw (await isReadable(file.source)) ? error : changedFile(file);
  });
  // Keeps the latest checkpoint outside the try block, because the catch block needs its upload id
  // to discard what a direct upload has begun.
  let checkpoint: UploadCheckpoint | undefined;
  const onCheckpoint = (reached: UploadCheckpoint) => {
    checkpoint = reached;
  };
  try {
    const sealedFile = { blob: ciphertext, sha256: sealed.sha256 };
    const options = { signal, onProgress: report("uploading"), onCheckpoint };
    // The await matters: without it, the finally block would discard the ciphertext while it is
    // still being uploaded.
    return refOf(file, await uploadCiphertext(engine, conversationId, sealedFile, options), sealed);
  } catch (error) {
    // Nobody comes back to go on with it.
    if (checkpoint?.route === "direct") await discardUpload(engine, checkpoint.uploadId);
    throw error;
  } finally {
    // The ciphertext may be a file on the disk, so it is removed after success and failure alike.
    await discardCiphertext(ciphertext);
  }
}

function changedFile({ name }: OutgoingFile): AttachmentError {
  return new AttachmentError(`"${name}" changed while being read. Choose it again.`);
}

/** In the units of disks and cards: 1 GB is a thousand million bytes. */
function decimalSize(bytes: number): string {
  // Below 1e9 bytes the unit is MB, with one decimal at most: 26,214,400 gives 26.2 MB and
  // 1,500,000,000 gives 1.5 GB.
  const [unit, name] = bytes >= 1e9 ? [1e9, "GB"] : [1e6, "MB"];
  return `${Math.round((bytes / unit) * 10) / 10} ${name}`;
}
