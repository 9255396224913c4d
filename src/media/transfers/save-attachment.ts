/** Puts a received file onto the user's disk. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { Engine } from "../../application/engine/engine";
import { ReadableError } from "../../application/readable-error";
import { isDiskFull } from "../../application/storage/full-disk";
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
  options: DownloadOptions = {},
): Promise<void> {
  const suggestedName = safeAttachmentName(ref.name);
  const page: Window & SavePicker = window;
  const isLarge = ref.chunk !== undefined && ref.size > SHARED_MAX_BYTES;
  if (!isLarge || !page.showSaveFilePicker) {
    const { signal, onProgress } = options;
    return offerFile(await downloadAttachment(engine, ref, onProgress, signal), suggestedName);
  }
  const file = await page.showSaveFilePicker({ suggestedName });
  try {
    await writeAttachment(engine, ref, file, options);
  } catch (error) {
    // The picker has made an empty file; one that was there before is still whole.
    await removeEmpty(file).catch(() => {});
    throw error;
  }
}

/** Until all of it is there, the file stays as it was. */
export async function writeAttachment(
  engine: Engine,
  ref: AttachmentRef,
  file: FileSystemFileHandle,
  { signal, onProgress }: DownloadOptions = {},
): Promise<void> {
  const disk = await file.createWritable();
  try {
    if (ref.chunk === undefined) await disk.write(await downloadAttachment(engine, ref, onProgress, signal));
    else await streamAttachment(engine, ref, (plain) => disk.write(plain), signal, onProgress);
    await disk.close();
  } catch (error) {
    await disk.abort().catch(() => {}); // it may have ended by itself
    if (!isDiskFull(error)) throw error;
    const text = "There's no room left on that disk. Free some space, or choose another place.";
    throw new ReadableError(text, { cause: error });
  }
}

async function removeEmpty(file: PickedFile): Promise<void> {
  if ((await file.getFile()).size === 0) await file.remove();
}
