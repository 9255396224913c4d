/** The files that wait in a composer to be sent with its text. */
import { useState } from "react";
import { engineMemory } from "../../application/engine/engine";
import { useEngine } from "../../application/state/engine-context";
import { MAX_FILES_PER_MESSAGE, maxAttachmentBytes } from "../../media/outgoing-file";
import { prepareUploadFile } from "../../media/prepare-upload-file";

const MEBIBYTE = 1_048_576;

/** Pictures and videos are made smaller on the way, unless the user wants them as they are. */
export type FileQuality = "auto" | "original";

export interface PickedNotice {
  kind: "info" | "error";
  text: string;
}

/** What of it can be sent with the files that wait already, and what is to be said about the rest. */
export function sortPicked(
  picked: readonly File[],
  waiting: number,
  /** Of one file. */
  mostBytes: number,
): { accepted: File[]; notices: PickedNotice[] } {
  const notices: PickedNotice[] = [];
  if (picked.some(({ size }) => size === 0)) {
    notices.push({ kind: "error", text: "Empty files cannot be sent." });
  }
  if (waiting + picked.length > MAX_FILES_PER_MESSAGE) {
    const text = `Send up to ${MAX_FILES_PER_MESSAGE} files per message. Extra files were left out.`;
    notices.push({ kind: "info", text });
  }
  const tooLarge = picked.find(({ size }) => size > mostBytes);
  if (tooLarge) {
    const most = Math.floor(mostBytes / MEBIBYTE);
    const text = `"${tooLarge.name}" is larger than this server accepts (${most} MB per file).`;
    notices.push({ kind: "error", text });
  }
  const fitting = picked.filter(({ size }) => size > 0 && size <= mostBytes);
  return { accepted: fitting.slice(0, MAX_FILES_PER_MESSAGE - waiting), notices };
}

export interface PickedFiles {
  files: readonly File[];
  quality: FileQuality;
  setQuality(quality: FileQuality): void;
  add(picked: readonly File[]): Promise<void>;
  remove(files: readonly File[]): void;
  /** They are on their way: whoever looks elsewhere and comes back must not send them again. */
  setAside(): void;
  /** They couldn't be sent. */
  putBack(files: readonly File[]): void;
}

/** Like the text, the files wait while the user looks at other conversations; but only as long as the page lives. */
const waitingFiles = engineMemory(() => new Map<string, readonly File[]>());

/** `place` is the conversation or the thread that they are for. */
export function usePickedFiles(place: string, mayAttach: boolean): PickedFiles {
  const engine = useEngine();
  const kept = waitingFiles(engine);
  const [files, setFiles] = useState<readonly File[]>(kept.get(place) ?? []);
  const [quality, setQuality] = useState<FileQuality>("auto");
  const change = (next: (waiting: readonly File[]) => readonly File[]) => {
    const changed = next(kept.get(place) ?? []);
    kept.set(place, changed);
    setFiles(changed);
  };

  const add = async (picked: readonly File[]) => {
    if (picked.length === 0) return;
    if (!mayAttach) {
      engine.notice("error", "You can't share files in this channel.");
      return;
    }
    const { accepted, notices } = sortPicked(picked, files.length, maxAttachmentBytes(engine));
    for (const { kind, text } of notices) engine.notice(kind, text);
    if (files.length === 0) setQuality("auto");
    const read = await Promise.allSettled(accepted.map(prepareUploadFile));
    const readable = read.flatMap((result) => (result.status === "fulfilled" ? [result.value] : []));
    if (readable.length < accepted.length) {
      engine.notice("error", "Couldn't read that file. Choose it again.");
    }
    change((waiting) => [...waiting, ...readable].slice(0, MAX_FILES_PER_MESSAGE));
  };
  const remove = (gone: readonly File[]) =>
    change((waiting) => waiting.filter((file) => !gone.includes(file)));
  const setAside = () => void kept.delete(place);
  const putBack = (files: readonly File[]) => change((waiting) => [...files, ...waiting]);
  return { files, quality, setQuality, add, remove, setAside, putBack };
}
