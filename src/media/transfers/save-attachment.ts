/** Puts a received file onto the user's disk. */
import type { Bytes } from "../../../contract/crypto/bytes";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { Engine } from "../../application/engine/engine";
import { offerFile } from "../../application/ui/offer-file";
import { safeAttachmentName } from "../file-names";
import { SHARED_MAX_BYTES } from "../limits";
import { type DownloadOptions, downloadAttachment, streamAttachment } from "./download";

/** Chromium's own; the DOM's types don't know it. */
interface SavePicker {
  showSaveFilePicker?(options: { suggestedName: string }): Promise<PickedFile>;
}
type PickedFile = FileSystemFileHandle & { remove(): Promise<void> };

export async function saveAttachment(
  engine: Engine,
  ref: AttachmentRef,
  { signal, onProgress }: DownloadOptions = {},
): Promise<void> {
  const suggestedName = safeAttachmentName(ref.name);
  const page: Window & SavePicker = window;
  if (ref.chunk !== undefined && ref.size > SHARED_MAX_BYTES && page.showSaveFilePicker) {
    const file = await page.showSaveFilePicker({ suggestedName });
    return streamTo(file, (sink) => streamAttachment(engine, ref, sink, signal, onProgress));
  }
  offerFile(await downloadAttachment(engine, ref, onProgress, signal), suggestedName);
}

async function streamTo(
  file: PickedFile,
  write: (sink: (plain: Bytes) => Promise<void>) => Promise<void>,
): Promise<void> {
  const disk = await file.createWritable();
  try {
    await write((plain) => disk.write(plain));
    await disk.close();
  } catch (error) {
    await disk.abort();
    // The picker has made an empty file; one that was there before is still whole.
    if ((await file.getFile()).size === 0) await file.remove();
    throw error;
  }
}
