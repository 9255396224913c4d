/**
 * Electron's windows on Chromium's. A window that isn't shown has no page yet, for Chromium draws nothing that isn't
 * on screen: it opens with the first `show()`, and is minimised when it is hidden again. The icon is the page's own.
 */
import { EventEmitter } from "node:events";
import type { BrowserWindowConstructorOptions, BrowserWindow as ElectronWindow, Rectangle } from "electron";
import { browser } from "./browser";
import type { Protocol } from "./cdp";
import type { Page } from "./page";
import { preventable } from "./preventable";
import { WebContents } from "./web-contents";

type Bounds = Protocol.Browser.Bounds;

/** How long a window must have kept its size before it is brought back to its smallest one. */
const SIZE_SETTLED = 300;

const windows = new Set<BrowserWindow>();

/** "all-closed" when the last window has gone. */
export const windowEvents = new EventEmitter();

/** What the page of every window gets before its first document, besides the bridge. */
export const preparations: ((page: Page, contents: WebContents) => Promise<void>)[] = [];

type WindowCalls = Pick<
  ElectronWindow,
  | "close"
  | "destroy"
  | "focus"
  | "getBounds"
  | "getNormalBounds"
  | "hide"
  | "isDestroyed"
  | "isMaximized"
  | "isMinimized"
  | "isVisible"
  | "loadURL"
  | "maximize"
  | "minimize"
  | "restore"
  | "setMenuBarVisibility"
  | "show"
>;

export class BrowserWindow extends EventEmitter implements WindowCalls {
  readonly webContents = new WebContents();
  readonly #options: BrowserWindowConstructorOptions;
  readonly #children = new Set<BrowserWindow>();
  #address = "";
  #title: string;
  #visible: boolean;
  #opening = false;
  #focused = false;
  #destroyed = false;
  #state: Bounds["windowState"] = "normal";
  #bounds: Rectangle;
  #normalBounds: Rectangle;
  #sizeCheck: NodeJS.Timeout | undefined;
  #opened: (page: Page) => void = () => {};
  /** What is done to the window waits for its page, and for what was done before. */
  #work: Promise<Page>;

  static getAllWindows(): BrowserWindow[] {
    return [...windows];
  }

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    this.#options = options;
    this.#title = options.title ?? "";
    this.#visible = options.show !== false;
    const { x = 0, y = 0, width = 800, height = 600 } = options;
    this.#bounds = { x, y, width, height };
    this.#normalBounds = this.#bounds;
    this.#work = new Promise((resolve) => {
      this.#opened = resolve;
    });
    windows.add(this);
    if (options.parent) this.#follow(options.parent as unknown as BrowserWindow);
    this.webContents.on("close-request", () => this.close());
    this.webContents.on("window-changed", (focused) => {
      this.#noteFocus(focused);
      this.#do((page) => this.#look(page));
    });
    this.webContents.on("title-changed", (title) => this.#pageTitleChanged(title));
    this.webContents.on("render-process-gone", () => this.#noteFocus(false));
  }

  loadURL(url: string): Promise<void> {
    const loaded = this.webContents.load(url);
    const isFirst = this.#address === "";
    this.#address = new URL(url).href;
    if (this.#visible) this.#open();
    // The page of a hidden window starts when it is shown, so it is ready for that at once.
    else if (isFirst) setImmediate(() => this.emit("ready-to-show"));
    return loaded;
  }

  show(): void {
    this.#visible = true;
    this.#open();
    this.focus();
  }

  hide(): void {
    this.#visible = false;
    this.minimize();
  }

  /** Also brings a minimised window back, as it was. */
  focus(): void {
    this.#do(async (page) => {
      await page.session.send("Page.bringToFront");
      this.#noteFocus(true);
    });
  }

  minimize = () => this.#change({ windowState: "minimized" });
  restore = () => this.focus();
  maximize = () => this.#change({ windowState: "maximized" });

  /** These windows have no menu bar to begin with. */
  setMenuBarVisibility(_visible: boolean): void {}

  isDestroyed = () => this.#destroyed;
  isVisible = () => this.#visible && this.#state !== "minimized";
  isMinimized = () => this.#state === "minimized";
  isMaximized = () => this.#state === "maximized";
  getBounds = () => this.#bounds;
  getNormalBounds = () => this.#normalBounds;

  close(): void {
    void this.askToClose();
  }

  /** Whether the window's listeners and its page let it close. */
  async askToClose(): Promise<boolean> {
    // What they save must be the window's true place, also when it was moved without its page noticing.
    if (this.webContents.page) await this.#look(this.webContents.page).catch(() => {});
    if (this.#destroyed) return true;
    const event = preventable({});
    this.emit("close", event);
    if (event.defaultPrevented || !(await this.webContents.agreesToClose())) return false;
    this.destroy();
    return true;
  }

  destroy(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    clearTimeout(this.#sizeCheck);
    for (const child of this.#children) child.destroy();
    const gone = this.webContents.page?.close() ?? Promise.resolve();
    void gone.then(() => {
      windows.delete(this);
      this.emit("closed");
      if (windows.size === 0) windowEvents.emit("all-closed");
    });
  }

  #open(): void {
    if (this.#opening || this.#destroyed || !this.#address) return;
    this.#opening = true;
    browser()
      .openWindow(this.#address, (page) => this.#prepare(page))
      .then((page) => {
        // Closed while it opened.
        if (this.#destroyed) return void page.close();
        this.#opened(page);
        void page.closed.then(() => this.destroy());
      })
      .catch((error) => {
        this.webContents.abandonLoad(String(error));
        this.destroy();
      });
  }

  async #prepare(page: Page): Promise<void> {
    const { backgroundColor, webPreferences } = this.#options;
    await Promise.all([
      this.#place(page),
      this.webContents.attach(page, webPreferences?.preload),
      backgroundColor &&
        page.session.send("Emulation.setDefaultBackgroundColorOverride", { color: rgb(backgroundColor) }),
      ...preparations.map((prepare) => prepare(page, this.webContents)),
    ]);
  }

  async #place(page: Page): Promise<void> {
    const { x, y, parent } = this.#options;
    const { width, height } = this.#bounds;
    const around = parent?.getBounds();
    const left = x ?? (around && Math.round(around.x + (around.width - width) / 2));
    const top = y ?? (around && Math.round(around.y + (around.height - height) / 2));
    await setBounds(page, { left, top, width, height });
    this.#do((page) => this.#look(page));
  }

  #do(action: (page: Page) => Promise<unknown>): void {
    this.#work = this.#work.then(async (page) => {
      // The window may close before its turn comes.
      await action(page).catch(() => {});
      return page;
    });
  }

  #change(bounds: Bounds): void {
    this.#do(async (page) => {
      await setBounds(page, bounds);
      await this.#look(page);
    });
  }

  /** Reads the window's place and state, and tells of what has changed. */
  async #look(page: Page): Promise<void> {
    const { bounds } = await page.session.send("Browser.getWindowForTarget");
    const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = bounds;
    const before = this.#bounds;
    const stateBefore = this.#state;
    this.#bounds = { x: left, y: top, width, height };
    this.#state = windowState;
    if (windowState === "normal") this.#normalBounds = this.#bounds;
    if (windowState === "maximized" && stateBefore !== "maximized") this.emit("maximize");
    if (windowState === "normal" && stateBefore === "maximized") this.emit("unmaximize");
    if (left !== before.x || top !== before.y) this.emit("move");
    if (width === before.width && height === before.height) return;
    this.emit("resize");
    clearTimeout(this.#sizeCheck);
    this.#sizeCheck = setTimeout(() => this.#keepMinimum(), SIZE_SETTLED);
  }

  /** Chromium knows no smallest size for single windows. */
  #keepMinimum(): void {
    const { minWidth = 0, minHeight = 0 } = this.#options;
    const { width, height } = this.#bounds;
    if (this.#state !== "normal" || (width >= minWidth && height >= minHeight)) return;
    this.#change({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  #noteFocus(focused: boolean): void {
    const gained = focused && !this.#focused;
    this.#focused = focused;
    if (gained) this.emit("focus");
  }

  /** A window follows its document's title, so a refused one is taken back there. */
  #pageTitleChanged(title: string): void {
    if (title === this.#title) return;
    const event = preventable({});
    this.emit("page-title-updated", event, title, true);
    if (!event.defaultPrevented) {
      this.#title = title;
      return;
    }
    const restore = (own: string) => {
      document.title = own;
    };
    this.webContents.page?.call(restore, [this.#title]).catch(() => {});
  }

  #follow(parent: BrowserWindow): void {
    parent.#children.add(this);
    this.once("closed", () => parent.#children.delete(this));
    if (!this.#options.modal) return;
    const comeForward = () => this.focus();
    parent.on("focus", comeForward);
    parent.webContents.block(true);
    this.once("closed", () => {
      parent.off("focus", comeForward);
      parent.webContents.block([...parent.#children].some((child) => child.#options.modal));
    });
  }
}

async function setBounds(page: Page, bounds: Bounds): Promise<void> {
  const { windowId } = await page.session.send("Browser.getWindowForTarget");
  await page.session.send("Browser.setWindowBounds", { windowId, bounds });
}

function rgb(color: string): Protocol.DOM.RGBA {
  const value = Number.parseInt(color.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 0xff, b: value & 0xff };
}
