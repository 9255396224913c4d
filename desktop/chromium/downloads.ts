/** Downloads of the app's pages, announced to the host as Electron's are. Chromium asks the user where each one goes. */
import { EventEmitter } from "node:events";
import { browser } from "./browser";
import { BrowserWindow } from "./browser-window";
import type { Protocol } from "./cdp";
import { preventable } from "./preventable";
import { appSession } from "./session";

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

const running = new Map<string, DownloadItem>();

export async function prepareDownloads(): Promise<void> {
  const { session } = browser();
  session.on("Browser.downloadWillBegin", begin);
  session.on("Browser.downloadProgress", follow);
  await session.send("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true });
}

function begin({ guid, frameId }: Protocol.Browser.downloadWillBeginPayload): void {
  const item = new DownloadItem(guid);
  running.set(guid, item);
  const page = browser().pageOfFrame(frameId);
  const window = BrowserWindow.getAllWindows().find(({ webContents }) => page && webContents.page === page);
  const event = preventable({});
  appSession.emit("will-download", event, item, window?.webContents);
  if (event.defaultPrevented) item.cancel();
}

function follow({ guid, state }: Protocol.Browser.downloadProgressPayload): void {
  const item = running.get(guid);
  if (state === "inProgress") return void item?.emit("updated", {}, "progressing");
  running.delete(guid);
  item?.emit("done", {}, state === "completed" ? "completed" : "cancelled");
}
