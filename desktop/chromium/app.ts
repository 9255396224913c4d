/** The life of the app: what is settled before Chromium starts, its start, and its end with all that it started. */
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, resolve } from "node:path";
import type { App } from "electron";
import { ORIGIN } from "../../contract/deployment";
import { closeBrowser, killBrowser, startBrowser } from "./browser";
import { BrowserWindow, windowEvents } from "./browser-window";
import { SHARE_FIRST_SCREEN } from "./desktop-capturer";
import { prepareDownloads } from "./downloads";
import { fetchFromHost } from "./net";
import { prepareNotifications } from "./notification";
import { startOriginServer } from "./origin-server";
import { preventable } from "./preventable";
import { prepareProfile, removeForeignLock } from "./profile";
import { prepareSafeStorage } from "./safe-storage";
import { prepareScreen } from "./screen";
import { appSession } from "./session";
import { requestSingleInstanceLock } from "./single-instance";

const UNWANTED = [
  "MediaRouter",
  "OptimizationHints",
  // Keeps a process ready for the next site, and here there is only one.
  "SpareRendererForSitePerProcess",
  "Translate",
];

/** Chromium is a part of the app here: nothing of the browser around the page may show, and nothing phone home. */
const FLAGS = [
  "--no-first-run",
  "--no-default-browser-check",
  "--no-pings",
  // A proxy wouldn't find the app's own origin, and would find the hosts below. The host asks the service without one.
  "--no-proxy-server",
  "--hide-crash-restore-bubble",
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-search-engine-choice-screen",
  "--disable-sync",
  // Sounds of calls and messages don't wait for a click, as in Electron.
  "--autoplay-policy=no-user-gesture-required",
  // Windows of this machine reach each other without any network, also before they may use a microphone.
  "--webrtc-ip-handling-policy=default_public_and_private_interfaces",
  SHARE_FIRST_SCREEN,
  // Chromium's own dialog for that, though it asks nobody, else fades across the screen and its picture.
  "--wm-window-animations-disabled",
  `--disable-features=${UNWANTED.join()}`,
];

/** Where Chromium goes for itself whatever its flags say: for its updates, a Google account and push messages. */
const ERRANDS = [
  "accounts.google.com",
  "android.clients.google.com",
  "clients2.google.com",
  "update.googleapis.com",
];

/** Lets Playwright drive the app's windows; any program on the machine could do so, too. */
const INSPECT = ["--remote-debugging-port=0"];

/** Chromium's own word, which Electron takes as well: a microphone that beeps and a camera that shows a clock. */
const PRETEND_DEVICES = "--use-fake-device-for-media-stream";

type Calls = Pick<
  App,
  | "disableHardwareAcceleration"
  | "exit"
  | "getAppPath"
  | "getPath"
  | "getPreferredSystemLanguages"
  | "isDefaultProtocolClient"
  | "isReady"
  | "quit"
  | "requestSingleInstanceLock"
  | "setAppUserModelId"
  | "setAsDefaultProtocolClient"
  | "setName"
  | "setPath"
  | "whenReady"
>;

class ChromiumApp extends EventEmitter implements Calls {
  readonly isPackaged = false;
  /** Only macOS has one. */
  readonly dock = undefined;
  readonly commandLine = {
    appendSwitch: (name: string, value?: string): void => {
      this.#flags.push(value === undefined ? `--${name}` : `--${name}=${value}`);
    },
  };

  readonly #flags = [...FLAGS];
  #name = "Electron";
  #userData: string | null = null;
  #isReady = false;
  #quitting = false;
  readonly #ready: Promise<void>;

  constructor() {
    super();
    // The main script runs to its end first: it may still set flags and the user-data folder.
    this.#ready = new Promise((done) => setImmediate(done)).then(() => this.#start());
    // Whoever waits for it hears of a failure; an app that nobody waits for just doesn't start.
    this.#ready.catch(() => {});
    windowEvents.on("all-closed", () => {
      if (!this.#quitting && !this.emit("window-all-closed")) this.quit();
    });
    for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => this.exit());
    process.on("exit", killBrowser);
  }

  whenReady = () => this.#ready;
  isReady = () => this.#isReady;

  setName(name: string): void {
    this.#name = name;
  }

  /** The folder of the program's `package.json`. */
  getAppPath(): string {
    let folder = dirname(resolve(process.argv[1] ?? ""));
    while (!existsSync(join(folder, "package.json")) && folder !== dirname(folder)) folder = dirname(folder);
    return folder;
  }

  getPath(name: Parameters<App["getPath"]>[0]): string {
    if (name !== "userData") throw new Error(`Failed to get '${name}' path`);
    return this.#userData ?? join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), this.#name);
  }

  setPath(name: string, path: string): void {
    if (name !== "userData") throw new Error(`Failed to set '${name}' path`);
    this.#userData = path;
  }

  disableHardwareAcceleration(): void {
    this.commandLine.appendSwitch("disable-gpu");
  }

  getPreferredSystemLanguages(): string[] {
    const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
    const locales = [...(LANGUAGE ?? "").split(":"), LC_ALL || LC_MESSAGES || LANG || ""];
    const tags = locales.map((locale) => locale.replace(/[.@].*/, "").replace("_", "-"));
    const languages = [...new Set(tags)].filter((tag) => /^[a-z]{2,3}(-[A-Za-z]+)?$/.test(tag));
    return languages.length > 0 ? languages : ["en-US"];
  }

  requestSingleInstanceLock(): boolean {
    return requestSingleInstanceLock(this.getPath("userData"), process.argv, (argv, workingDirectory) => {
      this.emit("second-instance", {}, argv, workingDirectory);
    });
  }

  /** Links need a program that is installed; this one runs from its source. */
  setAsDefaultProtocolClient = () => false;
  isDefaultProtocolClient = () => false;

  /** Only Windows has them. */
  setAppUserModelId(_id: string): void {}

  /** Every listener and every window may still refuse. */
  quit(): void {
    if (this.#quitting || !this.#isAllowed("before-quit")) return;
    this.#quitting = true;
    void this.#closeWindows().then((closed) => {
      if (closed && this.#isAllowed("will-quit")) return this.#end();
      this.#quitting = false;
    });
  }

  /** Ends the app without asking anybody. */
  exit(code = 0): void {
    this.#quitting = true;
    void this.#end(code);
  }

  async #start(): Promise<void> {
    if (this.#quitting) return new Promise(() => {});
    const profile = this.getPath("userData");
    removeForeignLock(profile);
    prepareProfile(profile, this.getPreferredSystemLanguages());
    const answer = (request: Request) => {
      if (!appSession.originHandler) throw new Error("Nothing answers the app's origin yet");
      return appSession.originHandler(request);
    };
    const originFlags = await startOriginServer(ORIGIN, answer, ERRANDS);
    const started = startBrowser({
      profile,
      flags: [
        // What the desktop sorts the app's windows by.
        `--class=${this.#name}`,
        ...this.#flags,
        ...originFlags,
        ...(process.argv.includes("--inspect") ? INSPECT : []),
        ...process.argv.filter((word) => word === PRETEND_DEVICES),
      ],
      onStray: (url) => BrowserWindow.getAllWindows()[0]?.webContents.askForWindow(url),
      onLoss: () => {
        if (this.#isReady) this.exit(1);
      },
    });
    // With its first secure request Node loads the certificates that it trusts. This one reaches nobody, and while
    // Chromium starts there is time for it.
    fetchFromHost("https://localhost:0").catch(() => {});
    void prepareSafeStorage(profile);
    const prepared = [prepareNotifications(this.#name), prepareScreen(), prepareDownloads()];
    await Promise.all([started, ...prepared]).catch(async (error) => {
      await started; // when Chromium has ended, all of them fail, and this one knows why
      throw error;
    });
    this.#isReady = true;
  }

  #isAllowed(step: "before-quit" | "will-quit"): boolean {
    const event = preventable({});
    this.emit(step, event);
    return !event.defaultPrevented;
  }

  async #closeWindows(): Promise<boolean> {
    for (const window of BrowserWindow.getAllWindows()) {
      if (!(await window.askToClose())) return false;
    }
    return true;
  }

  async #end(code = process.exitCode): Promise<void> {
    await closeBrowser();
    process.exit(code);
  }
}

export const app = new ChromiumApp();
