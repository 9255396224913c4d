// @ts-check
/** What the rows of `npm run bench` measure with. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { build } from "vite";
import { connectTo } from "./connect.mjs";
import { DIST, ROOT, SetupError } from "./setup.mjs";

/** @typedef {import("node:child_process").ChildProcess} ChildProcess */
/** @typedef {(profile: string) => ChildProcess} Start opens a window that can be looked into, on a new profile */

/**
 * Builds a module of the project and loads it.
 *
 * @param {string} source
 */
export async function importBuilt(source) {
  // Where the packages that stay outside are found.
  const outDir = mkdtempSync(join(DIST, "bench-"));
  await build({
    configFile: false,
    root: ROOT,
    publicDir: false,
    logLevel: "warn",
    build: {
      ssr: true,
      outDir,
      emptyOutDir: true,
      rolldownOptions: {
        input: join(ROOT, source),
        output: { entryFileNames: "built.mjs", format: "es" },
      },
    },
    ssr: { external: ["libsql"], noExternal: true },
  });
  const module = await import(join(outDir, "built.mjs"));
  await removeFolder(outDir);
  return module;
}

/** @param {string} profile */
export function startEmptyWindow(profile) {
  const flags = ["--no-first-run", "--disable-background-networking", "--remote-debugging-port=0"];
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  const page = "--app=data:text/html,<p>Vantro</p>";
  return spawn("chromium", [...flags, `--user-data-dir=${profile}`, page], { stdio: "ignore" });
}

/**
 * @template T
 * @param {Start} start
 * @param {(program: ChildProcess, profile: string) => Promise<T>} look
 */
export async function withProfile(start, look) {
  if (!process.env.DISPLAY) throw new SetupError("Windows need a display: xvfb-run -a npm run bench");
  const profile = temporaryFolder();
  const program = start(profile);
  const ended = once(program, "exit");
  try {
    return await Promise.race([look(program, profile), ended.then(() => fail(program))]);
  } finally {
    program.kill("SIGTERM");
    await ended;
    await removeFolder(profile);
  }
}

/**
 * @param {ChildProcess} program
 * @returns {never}
 */
function fail({ spawnargs }) {
  throw new Error(`It ended by itself: ${spawnargs.join(" ")}`);
}

/**
 * The moment of the first paint in a profile's window.
 *
 * @param {string} profile
 */
export async function paintOf(profile) {
  const browser = await connectTo(profile);
  for (;;) {
    for (const page of browser.contexts().flatMap((context) => context.pages())) {
      const time = await page
        .evaluate(() => {
          const paint = performance.getEntriesByName("first-contentful-paint")[0];
          return paint ? performance.timeOrigin + paint.startTime : 0;
        })
        .catch(() => 0); // The page may be on its way to its first document.
      if (time === 0) continue;
      await browser.close();
      return time;
    }
    await setTimeout(20);
  }
}

export function temporaryFolder() {
  return mkdtempSync(join(tmpdir(), "vantro-bench-"));
}

/**
 * A browser's last processes may still write into it.
 *
 * @param {string} folder
 */
export function removeFolder(folder) {
  return rm(folder, { recursive: true, force: true, maxRetries: 10 });
}

/** @param {number[]} values */
export function median(values) {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;
}
