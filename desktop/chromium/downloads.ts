/** Downloads of the app's pages, announced to the host as Electron's are. Chromium asks the user where each one goes. */
import { EventEmitter } from "node:events";
import { browser } from "./browser";
import { BrowserWindow } from "./browser-window";
import type { Protocol } from "./cdp";
import { preventable } from "./preventable";
import { appSession } from "./session";

/** Nobody answers a dialog as fast. */
const ONE_MOMENT_MS = 50;

/** Emits "updated" while it runs and "done" once, each with its state. */
class DownloadItem extends EventEmitter {
  readonly #id: string;
  #isCalledOff = false;
  /** When Chromium said that all of it had arrived. */
  #arrivedAt = Number.NEGATIVE_INFINITY;

  constructor(id: string) {
    super();
    this.#id = id;
  }

  cancel(): void {
    this.#isCalledOff = true;
    browser()
      .session.send("Browser.cancelDownload", { guid: this.#id })
      .catch(() => {}); // it has just ended
  }

  update({ receivedBytes, totalBytes }: Protocol.Browser.downloadProgressPayload): void {
    if (receivedBytes === totalBytes) this.#arrivedAt = performance.now();
    this.emit("updated", {}, "progressing");
  }

  /**
   * Chromium also says that it was cancelled when there was no room for it. Then it has said in the same moment that all
   * of it had arrived; whoever closes the dialog does so later.
   */
  end(): void {
    const hasFailed = !this.#isCalledOff && performance.now() - this.#arrivedAt < ONE_MOMENT_MS;
    this.emit("done", {}, hasFailed ? "interrupted" : "cancelled");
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

function follow(progress: Protocol.Browser.downloadProgressPayload): void {
  const { guid, state } = progress;
  const item = running.get(guid);
  if (state === "inProgress") {
    item?.update(progress);
    return;
  }
  running.delete(guid);
  if (state === "completed") item?.emit("done", {}, state);
  else item?.end();
}
