/**
 * The one Chromium process of the app and the pages opened in it. Everything else in this folder stands on
 * `browser()`: it runs from the moment `app.whenReady()` resolves until the app quits.
 *
 * No document loads that nobody allowed: every document request of every frame stops here first.
 */

import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { Connection, type Protocol, type Session } from "./cdp";
import type { Page } from "./page";

const PROGRAM = "chromium";
/** A window that Chromium hasn't opened by then will not come. */
const OPENING_LIMIT = 15_000;
/** A page that nobody opened and that asks for no document is a blank pop-up. */
const STRAY_LIMIT = 500;

interface Opening {
  url: string;
  prepare(page: Page): Promise<void>;
  opened(page: Page): void;
}

export interface BrowserOptions {
  /** The folder that Chromium keeps its data in. */
  profile: string;
  flags: string[];
  /** Chromium ended without being asked to. */
  onCrash(): void;
}

export class Browser {
  /** Commands and events of the browser itself: `Browser.*`, `Target.*`, `Storage.*`, `SystemInfo.*`. */
  readonly session: Session;
  readonly profile: string;
  readonly #process: ChildProcess;
  readonly #exited: Promise<void>;
  readonly #flags: string[];
  readonly #pages = new Map<string, Page>();
  readonly #openings = new Set<Opening>();
  #closing = false;

  constructor(options: BrowserOptions) {
    this.profile = options.profile;
    this.#flags = [`--user-data-dir=${options.profile}`, ...sandboxFlags()];
    this.#process = spawn(
      PROGRAM,
      [...this.#flags, "--remote-debugging-pipe", "--no-startup-window", ...options.flags],
      // In a group of its own, so that an interrupt from the terminal reaches the app first and nothing is left over.
      { stdio: ["ignore", "ignore", "inherit", "pipe", "pipe"], detached: true },
    );
    const [, , , input, output] = this.#process.stdio;
    this.session = new Connection(input as Writable, output as Readable).browser;
    this.#exited = new Promise((resolve) => {
      this.#process.once("exit", () => resolve());
      this.#process.once("error", () => resolve());
    });
    void this.#exited.then(() => {
      if (!this.#closing) options.onCrash();
    });
  }

  /** Resolves when windows can be opened. */
  async start(): Promise<void> {
    this.session.on("Target.attachedToTarget", (event) => this.#attached(event));
    this.session.on("Target.detachedFromTarget", ({ targetId }) => {
      if (targetId) this.#pages.delete(targetId);
    });
    this.session.on("Fetch.requestPaused", (event) => void this.#documentRequested(event));
    await Promise.all([
      this.session.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
      this.session.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
      this.session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }],
      }),
    ]);
  }

  /**
   * Opens a window without tabs and address bar. `prepare` runs before the first document of an `https` address
   * loads: scripts added there are in time for it.
   */
  openWindow(url: string, prepare: (page: Page) => Promise<void> = async () => {}): Promise<Page> {
    return new Promise((resolve, reject) => {
      const opening: Opening = {
        url,
        prepare,
        opened: (page) => {
          clearTimeout(limit);
          this.#openings.delete(opening);
          resolve(page);
        },
      };
      const limit = setTimeout(() => {
        this.#openings.delete(opening);
        reject(new Error("Chromium opened no window"));
      }, OPENING_LIMIT);
      this.#openings.add(opening);
      // Only the command line opens windows without an address bar: a second start hands it to the running browser.
      spawn(PROGRAM, [...this.#flags, `--app=${url}`], { stdio: "ignore" }).once("error", reject);
    });
  }

  /** The page that a frame belongs to: downloads and permission questions name only the frame. */
  pageOfFrame(frame: string): Page | undefined {
    return this.#pages.get(frame) ?? [...this.#pages.values()].find((page) => page.frames.has(frame));
  }

  /** Ends the process and everything it started; what pages have stored is on disk afterwards. */
  async close(): Promise<void> {
    this.#closing = true;
    this.session.send("Browser.close").catch(() => {});
    const limit = setTimeout(() => this.#kill(), 5000);
    await this.#exited;
    clearTimeout(limit);
    this.#kill();
  }

  #kill(): void {
    if (this.#process.pid === undefined) return;
    try {
      process.kill(-this.#process.pid, "SIGKILL");
    } catch {
      // Nothing of the group is left.
    }
  }

  async #attached({ sessionId, targetInfo }: Protocol.Target.attachedToTargetPayload): Promise<void> {
    const session = this.session.child(sessionId);
    const opening = [...this.#openings].find(({ url }) => !targetInfo.openerId && url === targetInfo.url);
    if (!opening) {
      session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      setTimeout(() => this.#closeStray(targetInfo.targetId), STRAY_LIMIT);
      return;
    }
  }
}
