/** The files that wait in a composer to be sent with its text. */
import { useMemo, useState, useSyncExternalStore } from "react";
import { holdPageFor } from "../../../application/account/account-hold";
import { type Engine, engineMemory } from "../../../application/engine/engine";
import { parseRoute } from "../../../application/navigation/routes";
import { getPreferences } from "../../../application/preferences/prefs";
import { useEngine } from "../../../application/state/engine-context";
import { Listeners } from "../../../application/state/listeners";
import { MAX_FILES_PER_MESSAGE, maxAttachmentBytes } from "../../../media/transfers/outgoing-file";
import { prepareUploadFile } from "../../../media/transfers/prepare-upload-file";

const MEBIBYTE = 1_048_576;

/** Pictures and videos are made smaller on the way, unless the user wants them as they are. */
export type FileQuality = "auto" | "original";

function usualQuality(): FileQuality {
  return getPreferences().uploadQuality === "original" ? "original" : "auto";
}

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
  /** Those that wait go on their way: nobody must send them again. */
  take(): readonly File[];
  /** They couldn't be sent, or the user has called that off. */
  putBack(files: readonly File[]): void;
}

interface WaitingFile {
  file: File;
  /** The composer that is sending it, which goes on showing it until it is sent. */
  sender: symbol | null;
}

const NOTHING: readonly WaitingFile[] = [];

/** Like the text, the files wait while the user looks at other conversations; but only as long as the page lives. */
class WaitingFiles {
  private readonly places = new Map<string, readonly WaitingFile[]>();
  private readonly listeners = new Listeners();

  readonly subscribe = this.listeners.subscribe;

  areAny(isThere: (place: string) => boolean): boolean {
    return [...this.places].some(([place, waiting]) => waiting.length > 0 && isThere(place));
  }

  in(place: string): readonly WaitingFile[] {
    return this.places.get(place) ?? NOTHING;
  }

  change(place: string, change: (waiting: readonly WaitingFile[]) => readonly WaitingFile[]): void {
    const before = this.in(place);
    const waiting = change(before);
    // Most messages have no files, and then there is nothing to draw anew.
    if (before.length + waiting.length === 0) return;
    this.places.set(place, waiting);
    this.listeners.tell();
  }
}

const waitingFiles = engineMemory((engine) => {
  const store = new WaitingFiles();
  const isOpenThread = (place: string) => parseRoute(window.location.pathname).threadRoot === place;
  holdPageFor(engine, ({ conversations }) =>
    store.areAny((place) => place in conversations || isOpenThread(place)),
  );
  return store;
});

/** Those that are on their way go on. */
export function forgetPickedFiles(engine: Engine, place: string): void {
  waitingFiles(engine).change(place, (before) => before.filter(({ sender }) => sender !== null));
}

/** `place` is the conversation or the thread that they are for. */
export function usePickedFiles(place: string, mayAttach: boolean): PickedFiles {
  const engine = useEngine();
  const store = waitingFiles(engine);
  const waiting = useSyncExternalStore(store.subscribe, () => store.in(place));
  const [composer] = useState(Symbol);
  const files = useMemo(
    () => waiting.flatMap(({ file, sender }) => (sender === null || sender === composer ? [file] : [])),
    [waiting, composer],
  );
  const [quality, setQuality] = useState(usualQuality);

  const add = async (picked: readonly File[]) => {
    if (picked.length === 0) return;
    if (!mayAttach) {
      engine.notice("error", "You can't share files in this channel.");
      return;
    }
    const { accepted, notices } = sortPicked(picked, files.length, maxAttachmentBytes(engine));
    for (const { kind, text } of notices) engine.notice(kind, text);
    if (files.length === 0) setQuality(usualQuality());
    const read = await Promise.allSettled(accepted.map(prepareUploadFile));
    const readable = read.flatMap((result) => (result.status === "fulfilled" ? [result.value] : []));
    if (readable.length < accepted.length) {
      engine.notice("error", "Couldn't read that file. Choose it again.");
    }
    store.change(place, (before) => {
      // Others may have been added while these were read.
      const room = MAX_FILES_PER_MESSAGE - before.filter(({ sender }) => sender === null).length;
      return [...before, ...readable.slice(0, room).map((file) => ({ file, sender: null }))];
    });
  };
  const remove = (gone: readonly File[]) =>
    store.change(place, (before) => before.filter(({ file }) => !gone.includes(file)));
  const take = () => {
    const taken = store.in(place).filter(({ sender }) => sender === null);
    store.change(place, (before) =>
      before.map((entry) => (taken.includes(entry) ? { ...entry, sender: composer } : entry)),
    );
    return taken.map(({ file }) => file);
  };
  const putBack = (unsent: readonly File[]) =>
    store.change(place, (before) => [
      ...unsent.map((file) => ({ file, sender: null })),
      ...before.filter(({ file }) => !unsent.includes(file)),
    ]);
  return { files, quality, setQuality, add, remove, take, putBack };
}
