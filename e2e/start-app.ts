/** Starts the built app as `npm start` does, against a service of its own, and drives its real window. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { setTimeout } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll } from "vitest";
import { connectTo } from "../scripts/connect.mjs";
import type { TestService } from "../service/testing/running";

const fromHere = (path: string) => fileURLToPath(new URL(path, import.meta.url));
/** Tests that are broken off leave no app behind. */
const PROGRAM = ["--import", fromHere("../scripts/with-parent.mjs"), fromHere("../dist/chromium/main.js")];

/**
 * Starting it takes seconds of the whole machine: the tests of a file share one, and start another only for what they
 * must have to themselves.
 */
export interface RunningApp {
  /** The main window's page. */
  readonly page: Page;
  readonly profile: string;
  /** Resolves with the exit code once every process of the app has ended. */
  readonly ended: Promise<number | null>;
  /** Finds the main window's page anew. */
  reconnect(): Promise<Page>;
  /** Ends the app and opens it again on the same profile, once what happens in between is over. */
  restart(meanwhile?: () => Promise<void>): Promise<void>;
  /** Ends the app and removes its profile. */
  stop(): Promise<void>;
}

/** Waited for outside of any test, which would have its own limit. */
export const LONGEST_START = 90_000;

interface AppOptions {
  service: Pick<TestService, "origin"> & Partial<Pick<TestService, "pass">>;
  /** What lies in the profile before the first start. */
  prepare?(profile: string): Promise<void>;
}

/** For the first lines of a test file: the app ends with it. */
export async function appForFile(options: AppOptions): Promise<RunningApp> {
  const app = await startApp(options);
  afterAll(() => app.stop());
  return app;
}

export async function startApp({ service, prepare }: AppOptions): Promise<RunningApp> {
  const profile = await mkdtemp(join(tmpdir(), "vantro-profile-"));
  await prepare?.(profile);
  let run = await open(service, profile);
  // Nobody moves the service's clock while people use the app.
  const ticking = setInterval(() => service.pass?.(0), 1000);
  return {
    profile,
    get page() {
      return run.page;
    },
    get ended() {
      return run.ended;
    },
    async reconnect() {
      run.page = await mainPage(profile, run.ended);
      return run.page;
    },
    async restart(meanwhile) {
      await run.end();
      await meanwhile?.();
      run = await open(service, profile);
    },
    async stop() {
      clearInterval(ticking);
      await run.end();
      // Chromium's last processes may still write.
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

async function open(service: AppOptions["service"], profile: string) {
  // A profile that was open before still names the port of that time.
  await rm(join(profile, "DevToolsActivePort"), { force: true });
  const display = await startDisplay();
  const process = spawnApp(service, profile, [], display.name);
  const ended = new Promise<number | null>((done) => process.on("exit", done));
  void ended.then(display.end);
  const end = () => {
    process.kill("SIGTERM");
    return ended;
  };
  return { page: await mainPage(profile, ended), ended, end };
}

/**
 * For one app alone. A window that comes to the front of another takes the pointer from it, and ends the word that is put
 * together there.
 */
async function startDisplay() {
  // When the tests are broken off, it ends with its last window.
  const words = ["-displayfd", "3", "-screen", "0", "1280x1024x24", "-nolisten", "tcp", "-terminate"];
  const server = spawn("Xvfb", words, { stdio: ["ignore", "ignore", "ignore", "pipe"] });
  const [number] = await once(server.stdio[3] as Readable, "data");
  return { name: `:${String(number).trim()}`, end: () => server.kill() };
}

export function spawnApp(
  service: AppOptions["service"],
  profile: string,
  links: string[] = [],
  display = process.env.DISPLAY,
): ChildProcess {
  return spawn(process.execPath, [...PROGRAM, "--inspect", "--use-fake-device-for-media-stream", ...links], {
    stdio: ["pipe", "inherit", "inherit"],
    env: {
      ...process.env,
      DISPLAY: display,
      VANTRO_TEST_USER_DATA: profile,
      VANTRO_TEST_API_ORIGIN: service.origin,
      // The tests must not leave keys in the keyring of whoever runs them.
      DBUS_SESSION_BUS_ADDRESS: "",
      XDG_RUNTIME_DIR: "",
    },
  });
}

async function mainPage(profile: string, ended: Promise<unknown>): Promise<Page> {
  let gone = false;
  void ended.then(() => {
    gone = true;
  });
  const latest = Date.now() + LONGEST_START;
  const check = () => {
    if (gone) throw new Error("The app ended before it opened its window");
    if (Date.now() > latest) throw new Error("The app opened no window");
  };
  const browser = await connectTo(profile, check);
  const [context] = browser.contexts();
  if (!context) throw new Error("The browser has no pages");
  // Only a step that fails waits as long.
  context.setDefaultTimeout(LONGEST_START);
  const find = () => context.pages().find((page) => page.url().startsWith("https://"));
  for (let page = find(); ; page = find()) {
    if (page) return page;
    check();
    await setTimeout(50);
  }
}

/** The processes that were told of this profile, by their words or their environment. */
export async function programsUsing(profile: string): Promise<{ id: number; command: string }[]> {
  const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const read = (id: string, file: string) => readFile(`/proc/${id}/${file}`, "utf8").catch(() => "");
  const programs = ids.map(async (id) => {
    const [command, environment] = await Promise.all([read(id, "cmdline"), read(id, "environ")]);
    return { id: Number(id), command, isTold: `${command}${environment}`.includes(profile) };
  });
  return (await Promise.all(programs))
    .filter(({ isTold }) => isTold)
    .map(({ id, command }) => ({ id, command }));
}
