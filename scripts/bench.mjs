// @ts-check
/**
 * `npm run bench`: speed as ratios measured in one run, each against its limit. Times alone mean little on shared
 * machines.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { build as viteBuild } from "vite";
import { build } from "./build.mjs";
import { ensureChromium, ensurePackages, ROOT, runCommand, SetupError } from "./setup.mjs";

const STARTS = 15;
/** Whoever looks into a browser that is still starting slows it down. */
const UNDISTURBED = 1000;

await runCommand(async () => {
  ensurePackages();
  ensureChromium();
  await build();
  const rows = [await benchStart(), await benchRecords()];
  console.log(`\n${"".padEnd(58)}ratio  at most`);
  for (const { name, ratio, limit } of rows) {
    const verdict = ratio <= limit ? "" : "   TOO SLOW";
    console.log(`${name.padEnd(56)}${ratio.toFixed(2).padStart(7)}${limit.toFixed(2).padStart(9)}${verdict}`);
  }
  if (rows.some(({ ratio, limit }) => ratio > limit)) process.exitCode = 1;
});

async function benchStart() {
  if (!process.env.DISPLAY) throw new SetupError("The start-up needs a display: xvfb-run -a npm run bench");
  const data = temporaryFolder();
  const service = spawn(
    process.execPath,
    [join(ROOT, "dist/service/main.js"), "--data", data, "--with-parent"],
    { stdio: ["pipe", "pipe", "inherit"] },
  );
  const stopped = once(service, "exit");
  const [first] = await Promise.race([
    once(service.stdout, "data"),
    stopped.then(() => {
      throw new Error("The service did not start");
    }),
  ]);
  const { origin } = JSON.parse(String(first).split("\n")[0] ?? "");
  /** @type {number[]} */
  const app = [];
  /** @type {number[]} */
  const empty = [];
  for (let round = 0; round < STARTS; round++) {
    app.push(
      await firstPaint((profile) =>
        spawn(process.execPath, [join(ROOT, "dist/chromium/main.js"), "--inspect"], {
          stdio: "ignore",
          env: {
            ...process.env,
            // Node reads a network's own certificates before any program begins: that is this machine, not the app.
            NODE_EXTRA_CA_CERTS: "",
            VANTRO_TEST_USER_DATA: profile,
            VANTRO_TEST_API_ORIGIN: origin,
          },
        }),
      ),
    );
    empty.push(await firstPaint(startEmptyWindow));
  }
  service.kill();
  await stopped;
  rmSync(data, { recursive: true });
  return {
    name: "start to first painted page / empty window",
    ratio: median(app) / median(empty),
    limit: 1.5,
  };
}

/** @param {string} profile */
function startEmptyWindow(profile) {
  const flags = ["--no-first-run", "--disable-background-networking", "--remote-debugging-port=0"];
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  const page = "--app=data:text/html,<p>Vantro</p>";
  return spawn("chromium", [...flags, `--user-data-dir=${profile}`, page], { stdio: "ignore" });
}

/**
 * Milliseconds from the start of the process to its page's first paint.
 * @param {(profile: string) => import("node:child_process").ChildProcess} start
 */
async function firstPaint(start) {
  const { chromium } = await import("playwright-core");
  const profile = temporaryFolder();
  const started = Date.now();
  const program = start(profile);
  const ended = once(program, "exit");
  const portFile = join(profile, "DevToolsActivePort");
  await setTimeout(UNDISTURBED);
  while (!existsSync(portFile)) await setTimeout(20);
  const [port] = readFileSync(portFile, "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const paint = await readPaint(browser);
  await browser.close();
  program.kill("SIGTERM");
  await ended;
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  return paint - started;
}

/** @param {import("playwright-core").Browser} browser */
async function readPaint(browser) {
  for (;;) {
    for (const page of browser.contexts().flatMap((context) => context.pages())) {
      const time = await page
        .evaluate(() => {
          const paint = performance.getEntriesByName("first-contentful-paint")[0];
          return paint ? performance.timeOrigin + paint.startTime : 0;
        })
        .catch(() => 0); // The page may be on its way to its first document.
      if (time > 0) return time;
    }
    await setTimeout(20);
  }
}

async function benchRecords() {
  const outDir = temporaryFolder();
  await viteBuild({
    configFile: false,
    root: ROOT,
    publicDir: false,
    logLevel: "warn",
    build: {
      ssr: true,
      outDir,
      emptyOutDir: true,
      rolldownOptions: {
        input: join(ROOT, "src/testing/reading-bench.ts"),
        output: { entryFileNames: "bench.mjs", format: "es" },
      },
    },
    ssr: { noExternal: true },
  });
  const { readingRatio } = await import(join(outDir, "bench.mjs"));
  rmSync(outDir, { recursive: true });
  return { name: "reading 2,000 message records / JSON.parse", ratio: readingRatio(), limit: 2 };
}

/**
 * @param {import("node:events").EventEmitter | null} source
 * @param {string} event
 * @returns {Promise<unknown[]>}
 */
function once(source, event) {
  return new Promise((done) => source?.once(event, (...values) => done(values)));
}

function temporaryFolder() {
  return mkdtempSync(join(tmpdir(), "vantro-bench-"));
}

/** @param {number[]} values */
function median(values) {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;
}
