/** Takes the files of a message to the service one after another, each with its preview, and then sends the message. */
import type { AttachmentRef, AttachmentThumbnailRef } from "../../../contract/messages/attachment-ref";
import type { Engine } from "../../application/engine/engine";
import { sendText } from "../../application/engine/messages/compose";
import { encryptFile } from "../cipher/attachment-crypto";
import { encryptedAttachmentSize } from "../cipher/chunked-format";
import { discardCiphertext } from "./ciphertext-store";
import { isReadable, refOf, thumbnailRefOf } from "./outgoing-file";
import { makePreviewThumbnail } from "./preview-thumbnail";
import type { Transfer } from "./transfer";
import type { TransferKeys } from "./transfer-keys";
import { FileNeededError, type SealedForm, type StoredFile } from "./transfer-record";
import { isOutOfRoom, throwIfUploadCancelled } from "./transfer-rules";
import { uploadCiphertext } from "./upload";

interface Run {
  engine: Engine;
  keys: TransferKeys;
  transfer: Transfer;
  signal: AbortSignal;
}

/**
 * Each step leaves its result in the transfer's record, so a second run over the same record skips
 * what is done: a file that has an attachment id isn't uploaded again.
 */
export async function sendTransfer(run: Run): Promise<void> {
  const { engine, transfer, signal } = run;
  const attachments: AttachmentRef[] = [];
  for (const [index, file] of transfer.record.files.entries()) {
    const ref = await sendOriginal(run, index, file);
    transfer.showFile(index, { originalUploaded: true });
    attachments.push({ ...ref, ...(await previewOf(run, index)) });
    transfer.showFile(index, { phase: "done" });
  }
  // `sendText` doesn't get the signal, and a run whose files were done already may come here
  // without having looked at it.
  throwIfUploadCancelled(signal);
  const { conversationId, caption, messageId, replyTo, threadRoot, rich, roleMentions } = transfer.record;
  // The id is stored with the transfer, so a repeated run sends under the same id instead of a
  // second one.
  const options = { presetId: messageId, replyTo, threadRoot, rich, roleMentions, attachments };
  await sendText(engine, conversationId, caption, options);
}

function sendOriginal(run: Run, index: number, file: StoredFile): Promise<AttachmentRef> {
  const { transfer } = run;
  return sendFile(run, {
    file,
    source: transfer.sources[index],
    keep: (changed) => transfer.keepFile(index, changed),
    onProgress: (phase, done, total) => transfer.showProgress(index, { phase, done, total }),
  });
}

/**
 * `file` is a snapshot from before the step and `keep` replaces all of it, so each call has to
 * spell out what an earlier one added.
 */
interface Step {
  file: StoredFile;
  source?: Blob;
  keep(changed: StoredFile): Promise<void>;
  onProgress?(phase: "encrypting" | "uploading", done: number, total: number): void;
}

/** Goes on where an earlier attempt has stopped. */
async function sendFile(run: Run, step: Step): Promise<AttachmentRef> {
  const sealed = step.file.sealed ?? (await seal(run, step));
  const id = step.file.attachmentId ?? (await upload(run, step, sealed));
  // After an upload the stored form has no ciphertext any more, but still the nonce, hash and
  // sealed key that the reference needs.
  const { nonce, sha256, chunk, sealedKey } = sealed;
  return refOf(step.file, id, { key: await run.keys.open(sealedKey), nonce, sha256, chunk });
}

async function seal({ keys, signal }: Run, { file, source, keep, onProgress }: Step): Promise<SealedForm> {
  if (!source) throw new FileNeededError();
  const total = encryptedAttachmentSize(file.size);
  onProgress?.("encrypting", 0, total);
  const options = { signal, onProgress: (done: number) => onProgress?.("encrypting", done, total) };
  const { key, ...form } = await encryptFile(source, options).catch(async (error) => {
    // An abort, or a fault while the source is still readable, passes through unchanged. Only an
    // unreadable source turns into a request to choose the file again.
    throw signal.aborted || (await isReadable(source)) ? error : new FileNeededError();
  });
  const sealed = { ...form, sealedKey: await keys.seal(key) };
  // Awaited before the upload, so an attempt that stops there can go on with this ciphertext and
  // doesn't need the source.
  await keep({ ...file, sealed });
  return sealed;
}

/** Answers the service's id of the file. */
async function upload(
  { engine, transfer, signal }: Run,
  { file, keep, onProgress }: Step,
  { ciphertext, ...form }: SealedForm,
): Promise<string> {
  if (!ciphertext) throw new FileNeededError();
  const { size } = ciphertext;
  onProgress?.("uploading", 0, size);
  const sealedFile = { blob: ciphertext, sha256: form.sha256 };
  const attachmentId = await uploadCiphertext(engine, transfer.record.conversationId, sealedFile, {
    signal,
    checkpoint: file.checkpoint,
    // `file` may be older than `seal`, so the sealed form goes in again; otherwise the checkpoint
    // would be kept without its ciphertext.
    onCheckpoint: (checkpoint) => void keep({ ...file, sealed: { ...form, ciphertext }, checkpoint }),
    onProgress: (done) => onProgress?.("uploading", done, size),
  });
  // The record lets go of the ciphertext before it is discarded. The other way round, a stop in
  // between would leave a record that points to discarded bytes.
  await keep({ ...file, sealed: form, checkpoint: undefined, attachmentId });
  await discardCiphertext(ciphertext);
  return attachmentId;
}

type Preview = Pick<AttachmentRef, "w" | "h" | "durationMs" | "thumbnail">;

/** What the message says of a picture or a video besides the file itself. */
async function previewOf(run: Run, index: number): Promise<Preview> {
  const { transfer, signal } = run;
  // Read anew, because the caller's `file` dates from before the upload. `sendThumbnail` writes
  // this object back, and an old one would wipe out the attachment id.
  let file = transfer.record.files[index];
  // What is known of a voice message came with it.
  if (!file || file.voiceDurationMs !== undefined) return {};
  const source = transfer.sources[index];
  let picture: File | undefined;
  // A known width means that an earlier attempt has made the preview, so what is stored of it is
  // used.
  if (source && file.w === undefined) {
    transfer.showFile(index, { phase: "previewing" });
    const made = await makePreviewThumbnail(source, file.name, signal);
    if (!made) return {};
    const { w, h, durationMs } = made;
    picture = made.file;
    file = { ...file, w, h, durationMs, thumbnail: picture && factsOf(picture) };
  }
  const { w, h, durationMs } = file;
  return { w, h, durationMs, thumbnail: await sendThumbnail(run, index, file, picture) };
}

function factsOf({ name, type, size }: File): StoredFile {
  return { name, type, size, lastModified: 0 };
}

async function sendThumbnail(
  run: Run,
  index: number,
  original: StoredFile,
  source?: File,
): Promise<AttachmentThumbnailRef | undefined> {
  const { engine, transfer, signal } = run;
  const file = original.thumbnail;
  if (!file) return undefined;
  const keep = (thumbnail?: StoredFile) => transfer.keepFile(index, { ...original, thumbnail });
  try {
    return thumbnailRefOf(await sendFile(run, { file, source, keep }));
  } catch (error) {
    if (signal.aborted || !isOutOfRoom(error)) throw error;
    // The width stays and the thumbnail goes, so a later attempt neither makes the preview again
    // nor tries to send it.
    await keep(undefined);
    const text = "The preview could not fit in your storage allowance. The original file is ready.";
    engine.notice("info", text);
    return undefined;
  }
}
