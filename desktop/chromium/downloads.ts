/** Downloads of the app's pages: announced to the host as Electron's are, and put into the user's own folder. */

import { EventEmitter } from "node:events";
import { constants, copyFile, mkdir, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join, parse } from "node:path";
import { browser } from "./browser";
import { BrowserWindow } from "./browser-window";
import type { Protocol } from "./cdp";
import { askTool } from "./desktop-services";
import { preventable } from "./preventable";
import { appSession } from "./session";

const ASKING_LIMIT = 5_000;
/** File systems take 255 bytes, and a number may follow the name. */
const LONGEST_STEM = 200;
const LONGEST_ENDING = 40;

/** Emits "updated" while it runs and "done" once, each with its state. */
class DownloadItem extends EventEmitter {
  readonly #id: string;

  constructor(id: string) {
    super();
    this.#id = id;
  }

  cancel(): void {
    browser()
      .session.send("Browser.cancelDownload", { guid: this.#id })
      .catch(() => {}); // it has just ended
  }
}

interface Download {
  item: DownloadItem;
  name: string;
  refused: boolean;
}

const running = new Map<string, Download>();

/** Until then Chromium would treat downloads as a browser's. */
export async function prepareDownloads(profile: string): Promise<void> {
  const { session } = browser();
  // What the app left unfinished when it ended last has nobody who waits for it.
  const folder = join(profile, "Unfinished downloads");
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  session.on("Browser.downloadWillBegin", begin);
  session.on("Browser.downloadProgress", (progress) => void follow(progress, folder));
  // Under names of Chromium's making, for it would overwrite files of the same name.
  await session.send("Browser.setDownloadBehavior", {
    behavior: "allowAndName",
    downloadPath: folder,
    eventsEnabled: true,
  });
}

function begin({ guid, frameId, suggestedFilename }: Protocol.Browser.downloadWillBeginPayload): void {
  const item = new DownloadItem(guid);
  const page = browser().pageOfFrame(frameId);
  const window = BrowserWindow.getAllWindows().find(({ webContents }) => page && webContents.page === page);
  const event = preventable({});
  appSession.emit("will-download", event, item, window?.webContents);
  running.set(guid, { item, name: suggestedFilename, refused: event.defaultPrevented });
  if (event.defaultPrevented) item.cancel();
}

async function follow(
  { guid, state }: Protocol.Browser.downloadProgressPayload,
  folder: string,
): Promise<void> {
  const download = running.get(guid);
  if (!download) return;
  const { item, name, refused } = download;
  if (state === "inProgress") return void item.emit("updated", {}, "progressing");

  running.delete(guid);
  const file = join(folder, guid);
  if (state === "canceled" || refused) {
    // A small one may be complete before it is refused.
    await rm(file, { force: true });
    return void item.emit("done", {}, "cancelled");
  }
  try {
    await keep(file, name, await downloadFolder());
    item.emit("done", {}, "completed");
  } catch (error) {
    console.error("A download could not be saved:", error);
    item.emit("done", {}, "interrupted");
  }
}

async function downloadFolder(): Promise<string> {
  const own = askTool("xdg-user-dir", ["DOWNLOAD"], { timeout: ASKING_LIMIT }).catch(() => "");
  // The tool names the home folder itself when the user has no such folder.
  const folder = (await own).trim();
  return folder === "" || folder === homedir() ? join(homedir(), "Downloads") : folder;
}

/** Moves the file into the folder under its name, or the next free one like it. */
export async function keep(file: string, suggestedName: string, folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  // Chromium has already taken folders and hidden names out of it.
  const { name, ext } = parse(suggestedName);
  const stem = shorten(name, LONGEST_STEM);
  const ending = shorten(ext, LONGEST_ENDING);
  for (let copy = 0; ; copy += 1) {
    const path = join(folder, copy === 0 ? stem + ending : `${stem} (${copy})${ending}`);
    try {
      await copyFile(file, path, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
      return await rm(file);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

function shorten(text: string, bytes: number): string {
  let short = text;
  while (Buffer.byteLength(short) > bytes) short = short.slice(0, -1);
  return short;
}
