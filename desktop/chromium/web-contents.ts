/**
 * The page of a window, with Electron's words for what happens to it. It exists before the window is on screen; the
 * browser's page is then attached to it.
 */
import { EventEmitter } from "node:events";
import { readFile } from "node:fs/promises";
import { setTimeout } from "node:timers/promises";
import type { WebContents as ElectronWebContents, IpcMainInvokeEvent, WebFrameMain } from "electron";
import { answerRequest } from "./ipc";
import { type BridgeMessage, type HostMessage, TO_BRIDGE, TO_HOST } from "./messages";
import type { Bridge, DocumentRequest, Page } from "./page";
import { preventable } from "./preventable";
import { GREETING, linkWorlds } from "./world-link";

/** A page that is too busy to answer must not keep its window open. */
const UNLOAD_LIMIT = 1_000;

type WindowOpenHandler = Parameters<ElectronWebContents["setWindowOpenHandler"]>[0];

const PAGE_SIDE = `{
  const linkWorlds = ${linkWorlds};
  if (window === top) {
    addEventListener("${GREETING}", (event) => linkWorlds(event.relatedTarget, "page"), { once: true });
  }
}`;

export class WebContents
  extends EventEmitter
  implements
    Pick<ElectronWebContents, "getURL" | "isLoadingMainFrame" | "reload" | "send" | "setWindowOpenHandler">
{
  readonly mainFrame = { parent: null, url: "" } as WebFrameMain & { url: string };
  /** The browser's page; none until the window is first shown, and none after it has closed. */
  page: Page | null = null;
  #openHandler: WindowOpenHandler = () => ({ action: "deny" });
  #loading = false;
  /** Settles the host's last `load`. */
  #finished: { resolve(): void; reject(reason: string): void } | null = null;
  /** The address that the host itself asked for: Electron doesn't put that to its listeners. */
  #ordered = "";
  /** The page is on its way to another document, so its `beforeunload` isn't about closing. */
  #leaving = false;

  getURL(): string {
    return this.mainFrame.url;
  }

  isLoadingMainFrame(): boolean {
    return this.#loading;
  }

  /** Settles when the document has loaded or when it is certain that it won't. */
  load(url: string): Promise<void> {
    this.abandonLoad("ERR_ABORTED");
    this.#order(url);
    this.page?.session.send("Page.navigate", { url }).catch(() => {});
    return new Promise((resolve, reject) => {
      this.#finished = { resolve, reject: (reason) => reject(new Error(`${reason} loading '${url}'`)) };
    });
  }

  abandonLoad(reason: string): void {
    this.#finished?.reject(reason);
    this.#finished = null;
  }

  reload(): void {
    this.#order(this.mainFrame.url);
    this.page?.session.send("Page.reload").catch(() => {});
  }

  /** Messages arrive in the order in which they were sent; without a document they are lost. */
  send(channel: string, ...values: unknown[]): void {
    this.#tell({ kind: "send", channel, values }, this.page?.mainBridge());
  }

  /** Whether the user's keys and clicks are kept from the page. */
  block(blocked: boolean): void {
    this.#tell({ kind: "block", blocked }, this.page?.mainBridge());
  }

  /** Whether the page may go: its own listeners may ask to stay, and the host's may overrule them. */
  async agreesToClose(): Promise<boolean> {
    const asked = this.page?.call(askToUnload, []).catch(() => true); // the page has gone by itself
    if (await Promise.race([asked ?? true, setTimeout(UNLOAD_LIMIT, true)])) return true;
    const event = preventable({});
    this.emit("will-prevent-unload", event);
    return event.defaultPrevented;
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#openHandler = handler;
  }

  /** The page, or a menu over it, wants to open a window. */
  askForWindow(url: string): void {
    const { action } = this.#openHandler({
      url,
      frameName: "",
      features: "",
      disposition: "foreground-tab",
      referrer: { url: "", policy: "no-referrer" },
    });
    if (action !== "deny") throw new Error("On this runtime pages can't open windows");
  }

  /** Before the page's first document: from here on the host hears of everything and decides. */
  async attach(page: Page, preload: string | undefined): Promise<void> {
    this.page = page;
    page.allows = (request) => this.#allows(request);
    this.#followDocuments(page);
    page.session.on("Inspector.targetCrashed", () => {
      this.#loading = false;
      this.emit("render-process-gone", {});
    });
    page.session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") this.#answerLeaving(page);
    });
    void page.closed.then(() => {
      this.page = null;
      this.abandonLoad("ERR_ABORTED");
    });
    await Promise.all([
      page.session.send("Inspector.enable"),
      page.expose(TO_HOST, (text, from) => this.#receive(JSON.parse(text), from)),
      page.addScript(PAGE_SIDE, { world: "main" }),
      preload &&
        page.addScript(
          `if (window === top) (function (exports) { ${await readFile(preload, "utf8")}\n})({})`,
        ),
    ]);
    // Only documents from the network wait for all this; another one may have loaded before anybody listened.
    const isWaiting = this.#loading && !this.#ordered.startsWith("https:");
    if (isWaiting && (await page.evaluate("document.readyState")) === "complete") this.#finishLoad(false);
  }

  #finishLoad(failed: boolean): void {
    this.#loading = false;
    if (failed) {
      this.abandonLoad("ERR_FAILED");
    } else {
      this.#finished?.resolve();
      this.#finished = null;
      this.emit("did-finish-load");
    }
  }

  #order(url: string): void {
    this.#ordered = withoutFragment(url);
    this.#loading = true;
  }

  #allows({ url, isMainFrame, isRedirect }: DocumentRequest): boolean {
    const event = preventable({ url, isMainFrame, isSameDocument: false });
    if (isRedirect) this.emit("will-redirect", event);
    else if (!isMainFrame || url !== this.#ordered) this.emit("will-frame-navigate", event);
    if (event.defaultPrevented) return false;
    if (isMainFrame) {
      this.#ordered = "";
      this.#loading = true;
    }
    if (!isRedirect) this.emit("did-start-navigation", { url, isMainFrame, isSameDocument: false });
    return true;
  }

  #followDocuments({ id, session }: Page): void {
    let failed = false;
    session.on("Page.frameRequestedNavigation", ({ frameId, disposition }) => {
      if (frameId === id && disposition === "currentTab") this.#leaving = true;
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId === id && !/sameDocument/i.test(navigationType)) this.#leaving = true;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== id) return;
      this.#leaving = false;
      failed = frame.unreachableUrl !== undefined;
      this.mainFrame.url = frame.url + (frame.urlFragment ?? "");
      if (!failed) this.emit("did-navigate", {}, this.mainFrame.url);
      // Chromium lets a page ask before it closes only after the user has done something in it.
      session.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId !== id) return;
      this.mainFrame.url = url;
      this.emit("did-start-navigation", { url, isMainFrame: true, isSameDocument: true });
    });
    session.on("Page.loadEventFired", () => this.#finishLoad(failed));
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId !== id) return;
      this.#leaving = false;
      this.#loading = false;
      this.emit("did-stop-loading");
    });
  }

  #answerLeaving({ session }: Page): void {
    // The window stays for now in any case: the host may take its time to decide.
    session.send("Page.handleJavaScriptDialog", { accept: this.#leaving }).catch(() => {});
    if (!this.#leaving) this.emit("close-request");
  }

  async #receive(message: BridgeMessage, from: Bridge): Promise<void> {
    if (message.kind === "open") this.askForWindow(message.url);
    else if (message.kind === "window") this.emit("window-changed", message.focused);
    else if (message.kind === "title") this.emit("title-changed", message.title);
    else {
      const event = {
        sender: this as unknown as ElectronWebContents,
        senderFrame: from.frame === this.page?.id ? this.mainFrame : null,
      } as IpcMainInvokeEvent;
      const answer = await answerRequest(event, message.channel, message.values);
      this.#tell({ kind: "answer", id: message.id, ...answer }, from);
    }
  }

  #tell(message: HostMessage, bridge: Bridge | undefined): void {
    if (!bridge) return;
    const expression = `${TO_BRIDGE}(${JSON.stringify(JSON.stringify(message))})`;
    // The document may leave before the words arrive: then nobody is left to hear them.
    this.page?.evaluate(expression, { contextId: bridge.context }).catch(() => {});
  }
}

/** Runs in the page. Chromium would ask the user itself, in words of a browser. */
function askToUnload(): boolean {
  const event = document.createEvent("BeforeUnloadEvent");
  event.initEvent("beforeunload", false, true);
  return window.dispatchEvent(event) && event.returnValue === "";
}

function withoutFragment(url: string): string {
  const address = new URL(url);
  address.hash = "";
  return address.href;
}
