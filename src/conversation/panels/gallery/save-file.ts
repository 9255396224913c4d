/** Writes one received file into a folder of the user's, or hands it to the browser. */
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import type { Engine } from "../../../application/engine/engine";
import { ReadableError } from "../../../application/readable-error";
import { offerFile } from "../../../application/ui/offer-file";
import { downloadAttachment } from "../../../media/transfers/download";
import { writeAttachment } from "../../../media/transfers/save-attachment";
import { numberedName } from "./unique-names";

const MOST_NAMES = 1000;
/** Chromium begins no more than ten downloads in a second, and drops the others without a word. */
const DOWNLOAD_PAUSE_MS = 150;

/** Chromium's own; the DOM's types don't know them. */
interface FolderPicker {
  showDirectoryPicker?(options: { id: string; mode: "readwrite" }): Promise<PickedFolder>;
}
type PickedFolder = FileSystemDirectoryHandle & {
  requestPermission(wish: { mode: "readwrite" }): Promise<PermissionState>;
};

const picker: FolderPicker = window as Window & FolderPicker;
let isRefused = false;

/** Where the app isn't allowed to write into folders, it finds out at the first try. */
export function canPickFolder(): boolean {
  return picker.showDirectoryPicker !== undefined && !isRefused;
}

/** "cancelled" by the user; "refused" when nothing may be written there. */
export async function pickFolder(): Promise<FileSystemDirectoryHandle | "cancelled" | "refused"> {
  try {
    // Asked for together, reading and writing are one question.
    const folder = await picker.showDirectoryPicker?.({ id: "vantro-files", mode: "readwrite" });
    const answer = await folder?.requestPermission({ mode: "readwrite" });
    if (folder && answer === "granted") return folder;
    // The user has thought better of it, and may be asked again.
    if (answer === "prompt") return "cancelled";
  } catch (error) {
    if (error instanceof DOMException && error.name === "AbortError") return "cancelled";
    throw error;
  }
  isRefused = true;
  return "refused";
}

export async function saveToFolder(
  engine: Engine,
  folder: FileSystemDirectoryHandle,
  ref: AttachmentRef,
  fileName: string,
): Promise<void> {
  const name = await freeNameInFolder(folder, fileName);
  const file = await folder.getFileHandle(name, { create: true });
  try {
    await writeAttachment(engine, ref, file);
  } catch (error) {
    // Until the end it is an empty file.
    await folder.removeEntry(name).catch(() => {});
    throw error;
  }
}

async function freeNameInFolder(folder: FileSystemDirectoryHandle, name: string): Promise<string> {
  for (let count = 0; count < MOST_NAMES; count++) {
    const free = count === 0 ? name : numberedName(name, count);
    if (!(await hasFile(folder, free))) return free;
  }
  throw new ReadableError("Too many files with this name in that folder.");
}

async function hasFile(folder: FileSystemDirectoryHandle, name: string): Promise<boolean> {
  try {
    await folder.getFileHandle(name);
    return true;
  } catch (error) {
    const isMissing = error instanceof DOMException && error.name === "NotFoundError";
    // A folder of that name takes it, too.
    if (!isMissing && !(error instanceof DOMException && error.name === "TypeMismatchError")) throw error;
    return !isMissing;
  }
}

export async function saveByDownload(engine: Engine, ref: AttachmentRef, fileName: string): Promise<void> {
  offerFile(await downloadAttachment(engine, ref), fileName);
  await new Promise((done) => setTimeout(done, DOWNLOAD_PAUSE_MS));
}
