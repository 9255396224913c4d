/** Starts the built app as `npm start` does, against a service of its own, and drives its real window. */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { onTestFinished } from "vitest";
import type { TestService } from "../service/testing/running";

const PROGRAM = new URL("../dist/chromium/main.js", import.meta.url).pathname;

export interface RunningApp {
  page: Page;
  browser: Browser;
  profile: string;
  process: ChildProcess;
  /** Finds the main window's page anew. */
  reconnect(): Promise<Page>;
  /** Resolves with the exit code once every process of the app has ended. */
  ended: Promise<number | null>;
  stop(): Promise<void>;
}

/** A folder that lasts as long as the running test. */
export async function temporaryFolder(name: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), `vantro-${name}-`));
  onTestFinished(() => remove(folder));
  return folder;
}

/** Chromium's last processes may still write. */
function remove(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true, maxRetries: 5 });
}

interface AppOptions {
  service: Pick<TestService, "origin">;
  /** A profile to come back to; without one a new one is used and removed. */
  profile?: string;
  arguments?: string[];
}

export async function startApp(options: AppOptions): Promise<RunningApp> {
  const profile = options.profile ?? (await mkdtemp(join(tmpdir(), "vantro-profile-")));
  // A profile that was open before still names the port of that time.
  await rm(join(profile, "DevToolsActivePort"), { force: true });
  const process = spawnApp({ ...options, profile });
  const ended = new Promise<number | null>((done) => process.on("exit", done));
  const browser = await connect(profile, ended);
  const page = await mainPage(browser);
  const stop = async () => {
    if (process.exitCode === null) process.kill("SIGTERM");
    await ended;
    if (!options.profile) await remove(profile);
  };
  const reconnect = async () => mainPage(await connect(profile, ended));
  return { page, browser, profile, process, ended, reconnect, stop };
}

export function spawnApp(options: AppOptions & { profile: string }): ChildProcess {
  return spawn(process.execPath, [PROGRAM, "--inspect", ...(options.arguments ?? [])], {
    stdio: ["ignore", "inherit", "inherit"],
    env: {
      ...process.env,
      VANTRO_TEST_USER_DATA: options.profile,
      VANTRO_TEST_API_ORIGIN: options.service.origin,
      // The tests must not leave keys in the keyring of whoever runs them.
      DBUS_SESSION_BUS_ADDRESS: "",
      XDG_RUNTIME_DIR: "",
    },
  });
}

async function connect(profile: string, ended: Promise<unknown>): Promise<Browser> {
  const portFile = join(profile, "DevToolsActivePort");
  let gone = false;
  void ended.then(() => {
    gone = true;
  });
  while (!existsSync(portFile)) {
    if (gone) throw new Error("The app ended before it opened its window");
    await setTimeout(50);
  }
  const [port] = (await readFile(portFile, "utf8")).split("\n");
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
}

async function mainPage(browser: Browser): Promise<Page> {
  const context = browser.contexts()[0];
  if (!context) throw new Error("The browser has no pages");
  const find = () => context.pages().find((page) => page.url().startsWith("https://"));
  for (let page = find(); ; page = find()) {
    if (page) return page;
    await setTimeout(50);
  }
}
