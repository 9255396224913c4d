/** Saves many files of a conversation at once: what may be saved together, under which names, and one after the other. */
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import type { Engine } from "../../../application/engine/engine";
import { errorMessageOr } from "../../../application/readable-error";
import { formatByteSize } from "../../../i18n/numbers";
import { safeAttachmentName } from "../../../media/file-names";
import type { GalleryFile } from "./gallery-items";
import { saveByDownload, saveToFolder } from "./save-file";
import { uniqueFileNames } from "./unique-names";

const MOST_FILES = 200;
const MOST_BYTES = 4 * 1024 ** 3;

export interface FileToSave {
  key: string;
  ref: AttachmentRef;
  fileName: string;
}

export function bulkSaveKey({ messageId, ref }: GalleryFile): string {
  return `${messageId}/${ref.id}`;
}

/** Either the files with their names, or why they can't be saved together. */
export type BulkSavePlan = { files: readonly FileToSave[] } | { problem: string };

export function planBulkSave(picked: readonly GalleryFile[]): BulkSavePlan {
  const items = [...new Map(picked.map((item) => [bulkSaveKey(item), item])).entries()];
  const bytes = items.reduce((sum, [, { ref }]) => sum + ref.size, 0);
  if (items.length === 0) return { problem: "Select the files to save first." };
  if (items.length > MOST_FILES) {
    return { problem: `That's ${items.length} files. Save at most ${MOST_FILES} at a time, in parts.` };
  }
  if (bytes > MOST_BYTES) {
    const most = formatByteSize(MOST_BYTES);
    return { problem: `That's ${formatByteSize(bytes)}. Save at most ${most} at a time, in parts.` };
  }
  const names = uniqueFileNames(items.map(([, { ref }]) => safeAttachmentName(ref.name)));
  return { files: items.map(([key, { ref }], at) => ({ key, ref, fileName: names[at] ?? "file" })) };
}

export type SaveStatus = "waiting" | "saving" | "saved" | "failed" | "cancelled";

export interface SaveReport {
  status: SaveStatus;
  error?: string;
}

/** Without a folder, each file is a download of its own. What fails doesn't hold up the others. */
export async function runBulkSave(
  engine: Engine,
  files: readonly FileToSave[],
  folder: FileSystemDirectoryHandle | null,
  report: (key: string, state: SaveReport) => void,
  isStopped: () => boolean,
): Promise<void> {
  for (const { key, ref, fileName } of files) {
    if (isStopped()) {
      report(key, { status: "cancelled" });
      continue;
    }
    report(key, { status: "saving" });
    try {
      await (folder ? saveToFolder(engine, folder, ref, fileName) : saveByDownload(engine, ref, fileName));
      report(key, { status: "saved" });
    } catch (failure) {
      report(key, { status: "failed", error: errorMessageOr(failure, "Couldn't save this file.") });
    }
  }
}
