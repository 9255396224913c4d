/**
 * The one Chromium process of the app and the pages opened in it. Everything else in this folder stands on it.
 *
 * No document loads that nobody allowed: every document request of every frame stops here first.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { readlink } from "node:fs/promises";
import { connect } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";
import { setTimeout as startTimer } from "node:timers";
import { setTimeout } from "node:timers/promises";
import { inspect } from "node:util";
import { Connection, type Protocol, type Session } from "./cdp";
import { hasDesktopBus } from "./desktop-services";
import { findProgram } from "./find-program";
import { Page } from "./page";
import PROGRAMS from "./programs.json" with { type: "json" };

const PROGRAM = findProgram(PROGRAMS) ?? "chromium";
/** Else every window begins with a bar about the flags for the app's origin. */
const NO_WARNINGS = "--test-type";
/** A window that Chromium hasn't opened by then will not come. */
const OPENING_LIMIT = 15_000;
const CLOSING_LIMIT = 5_000;
/** Its last words may still be on their way when it has gone, and what it has started may hold the line longer. */
const LAST_WORDS_LIMIT = 500;
const LAST_LINES = 20;
const NO_DISPLAY = /platform failed to initialize/i;
/** A page that nobody opened and that asks for no document within this time is an empty pop-up. */
const STRAY_LIMIT = 500;
/** How much later than a frame's first request the word of the frame itself may arrive. */
const FRAME_LAG = 100;
const FRAME_LOOK = 2;

/**
 * Chromium would start a desktop bus of its own and leave it behind, and no page would load before it has looked there
 * for a key to its cookies.
 */
const WITHOUT_BUS = {
  flags: ["--password-store=basic"],
  env: { DBUS_SESSION_BUS_ADDRESS: "disabled:" },
};

interface Opening {
  url: string;
  opened(page: Page): Promise<void>;
}

interface BrowserOptions {
  /** The folder that Chromium keeps its data in. */
  profile: string;
  flags: string[];
  /** Somebody asks for a page that the app didn't open, for example from Chromium's own menus. */
  onStray(url: string): void;
  /** The process has ended without being asked to. */
  onLoss(): void;
}

/** The reason is for whoever has started the app, whom a stack trace tells nothing. */
class StartFailure extends Error {
  [inspect.custom](): string {
    return this.message;
  }
}

let running: Browser | null = null;

/** The app's browser; there is none before the app is ready. */
export function browser(): Browser {
  if (!running) throw new Error("The app is not ready yet");
  return running;
}

/** Resolves when windows can be opened. */
export async function startBrowser(options: BrowserOptions): Promise<void> {
  running = new Browser(options);
  await running.start();
}

export async function closeBrowser(): Promise<void> {
  await running?.close();
}

/** For the last moment of the process, when nothing can be waited for. */
export function killBrowser(): void {
  running?.kill();
}

export class Browser {
  /** Commands and events of the browser itself: `Browser.*`, `Target.*`, `Storage.*`, `SystemInfo.*`. */
  readonly session: Session;
  readonly profile: string;
  readonly #options: BrowserOptions;
  readonly #process: ChildProcess;
  readonly #exited: Promise<void>;
  /** By target; a page is here before its first document, and `prepared` holds that document back. */
  readonly #pages = new Map<string, { page: Page; prepared: Promise<void> }>();
  readonly #openings = new Set<Opening>();
  readonly #strays = new Set<string>();
  /** The last lines that Chromium wrote, until it has started: later ones may name what somebody looks at. */
  #words: string[] | null = [];
  #closing = false;

  constructor(options: BrowserOptions) {
    this.#options = options;
    this.profile = options.profile;
    this.#process = spawn(
      PROGRAM,
      [
        `--user-data-dir=${options.profile}`,
        "--remote-debugging-pipe",
        "--no-startup-window",
        NO_WARNINGS,
        // Chromium's sandbox refuses to work for root.
        ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
        ...(hasDesktopBus() ? [] : WITHOUT_BUS.flags),
        ...options.flags,
      ],
      {
        stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
        env: {
          ...process.env,
          ...(hasDesktopBus() ? {} : WITHOUT_BUS.env),
          // What a crash leaves behind holds the user's words, so it stays in the profile.
          BREAKPAD_DUMP_LOCATION: join(options.profile, "Crash reports"),
        },
        // A group of its own: an interrupt from the terminal reaches the app first, and nothing is left over.
        detached: true,
      },
    );
    const [, , , input, output] = this.#process.stdio;
    // Read to the end: a line that nobody empties would hold Chromium up.
    createInterface({ input: this.#process.stderr as Readable }).on("line", (line) => {
      this.#words = this.#words && [...this.#words, line].slice(-LAST_LINES);
    });
    this.session = new Connection(input as Writable, output as Readable).browser;
    this.#exited = new Promise((resolve) => {
      this.#process.once("exit", () => resolve());
      this.#process.once("error", ({ message }) => {
        this.#words?.push(message);
        resolve();
      });
    });
    void this.#exited.then(() => {
      if (!this.#closing) options.onLoss();
    });
  }

  /** Resolves when windows can be opened. */
  async start(): Promise<void> {
    this.session.on("Target.attachedToTarget", (event) => this.#attached(event));
    this.session.on("Target.detachedFromTarget", ({ targetId }) => {
      if (targetId) this.#pages.delete(targetId);
    });
    this.session.on("Fetch.requestPaused", (event) => void this.#judge(event));
    await Promise.all([
      this.session.send("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
      this.session.send("Target.setAutoAttach", {
        autoAttach: true,
        // Workers would wait, too, and nobody would wake them: the filter only spares them the attaching.
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: "page" }],
      }),
    ]).catch((error: Error) => this.#explain(error));
    this.#words = null;
  }

  async #explain({ message }: Error): Promise<never> {
    await Promise.race([once(this.#process, "close"), setTimeout(LAST_WORDS_LIMIT)]).catch(() => {});
    const words = this.#words?.join("\n") || message;
    const { WAYLAND_DISPLAY, DISPLAY = WAYLAND_DISPLAY } = process.env;
    const display = NO_DISPLAY.test(words) ? `The display ${DISPLAY} doesn't answer. ` : "";
    throw new StartFailure(`${display}Chromium said:\n${words}`);
  }

  /**
   * Opens a window without tabs and address bar on an `https` or `data` address. `prepare` runs before the first
   * `https` document loads: scripts added there are in time for it.
   */
  openWindow(url: string, prepare: (page: Page) => Promise<void> = async () => {}): Promise<Page> {
    return new Promise((resolve, reject) => {
      const settle = () => {
        clearTimeout(limit);
        this.#openings.delete(opening);
      };
      const fail = (error: Error) => {
        settle();
        reject(error);
      };
      const opening: Opening = {
        url,
        opened: async (page) => {
          settle();
          try {
            await Promise.all([page.prepare(), prepare(page)]);
            resolve(page);
          } catch (error) {
            reject(error);
            void page.close();
          }
        },
      };
      const limit = startTimer(() => fail(new Error("Chromium opened no window")), OPENING_LIMIT);
      this.#openings.add(opening);
      this.#handOver([`--app=${url}`]).catch(fail);
    });
  }

  /**
   * Gives the browser another command line, for only that opens windows without an address bar. It does what a second
   * start of Chromium does to reach the running one, and spares the time of that start.
   */
  async #handOver(flags: string[]): Promise<void> {
    const socket = connect(await readlink(join(this.profile, "SingletonSocket")));
    socket.end(["START", process.cwd(), PROGRAM, NO_WARNINGS, ...flags].join("\0"));
    const [answer] = await once(socket, "data");
    if (String(answer) !== "ACK") throw new Error("Chromium is about to end");
  }

  /** The page that a frame belongs to: downloads and permission questions name only the frame. */
  pageOfFrame(frame: string): Page | undefined {
    return [...this.#pages.values()].find(({ page }) => page.hasFrame(frame))?.page;
  }

  /** Ends the process and everything that it started; what the pages have stored is on disk then. */
  async close(): Promise<void> {
    this.#closing = true;
    this.session.send("Browser.close").catch(() => {});
    const limit = startTimer(() => this.kill(), CLOSING_LIMIT);
    await this.#exited;
    clearTimeout(limit);
    this.kill();
  }

  kill(): void {
    this.#closing = true;
    if (this.#process.pid === undefined) return;
    try {
      process.kill(-this.#process.pid, "SIGKILL");
    } catch {
      // Nothing of the group is left.
    }
  }

  #attached({ sessionId, targetInfo }: Protocol.Target.attachedToTargetPayload): void {
    const session = this.session.child(sessionId);
    const opening = [...this.#openings].find(({ url }) => !targetInfo.openerId && url === targetInfo.url);
    if (opening) {
      const page = new Page(targetInfo.targetId, session);
      this.#pages.set(page.id, { page, prepared: opening.opened(page) });
    } else {
      // Its first request says where it wanted to go.
      this.#strays.add(targetInfo.targetId);
      void setTimeout(STRAY_LIMIT).then(() => this.#closeStray(targetInfo.targetId));
    }
  }

  #closeStray(targetId: string): void {
    if (!this.#strays.delete(targetId)) return;
    this.session.send("Target.closeTarget", { targetId }).catch(() => {});
  }

  async #judge({ requestId, request, frameId, redirectedRequestId }: Protocol.Fetch.requestPausedPayload) {
    const allowed = await this.#allows(request.url, frameId, redirectedRequestId !== undefined);
    const verdict = allowed
      ? this.session.send("Fetch.continueRequest", { requestId })
      : // The one failure after which the present document stays.
        this.session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    // The frame may have gone meanwhile, and its request with it.
    await verdict.catch(() => {});
  }

  async #allows(url: string, frame: string, isRedirect: boolean): Promise<boolean> {
    if (this.#strays.has(frame)) {
      this.#closeStray(frame);
      this.#options.onStray(url);
      return false;
    }
    const deadline = performance.now() + FRAME_LAG;
    while (!this.pageOfFrame(frame) && performance.now() < deadline) await setTimeout(FRAME_LOOK);
    const page = this.pageOfFrame(frame);
    if (!page) return false;
    await this.#pages.get(page.id)?.prepared;
    return page.allows({ url, isMainFrame: frame === page.id, isRedirect });
  }
}
