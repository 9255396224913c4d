// @ts-check
/**
 * The loopback service for the started app. Apps of several profiles share one: the first start runs it, later
 * ones use it, and when its owner leaves, one of the others takes it over at the same address.
 */
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { setTimeout } from "node:timers/promises";
import { ROOT } from "./setup.mjs";

const LOOK_AGAIN_AFTER = 2000;
const LOOKS_AT_TAKEN_PORT = 3;

/** @param {string} data the folder that holds the service's records */
export async function keepService(data) {
  mkdirSync(data, { recursive: true, mode: 0o700 });
  const addressFile = join(data, "address");
  let origin = existsSync(addressFile) ? readFileSync(addressFile, "utf8") : "";
  /** @type {import("node:child_process").ChildProcess | null} */
  let own = null;
  let stopping = false;

  /** @param {string} port */
  const start = async (port) => {
    const started = await startService(data, port);
    own = started.process;
    own.on("exit", () => {
      own = null;
    });
    origin = started.origin;
    writeFileSync(addressFile, origin);
  };
  const ensure = async () => {
    if (own || stopping || (await answers(origin))) return;
    await start(new URL(origin).port);
  };

  if (!origin) await start("0");
  else if (!(await answers(origin))) {
    await start(new URL(origin).port).catch(async () => {
      // Two services on the same records would overwrite each other: only when the port surely belongs to another
      // program does this one take a new port.
      for (let look = 0; look < LOOKS_AT_TAKEN_PORT; look++) {
        await setTimeout(LOOK_AGAIN_AFTER);
        if (await answers(origin)) return;
      }
      await start("0");
    });
  }
  const timer = setInterval(() => ensure().catch((error) => console.error(error.message)), LOOK_AGAIN_AFTER);

  return {
    origin,
    async stop() {
      stopping = true;
      clearInterval(timer);
      const running = own;
      if (!running) return;
      const ended = new Promise((done) => running.on("exit", done));
      running.kill("SIGTERM");
      await ended;
    },
  };
}

/** @param {string} origin */
async function answers(origin) {
  try {
    return (await fetch(`${origin}/v1/server-info`, { signal: AbortSignal.timeout(2000) })).ok;
  } catch {
    return false;
  }
}

/**
 * @param {string} data
 * @param {string} port
 * @returns {Promise<{ origin: string; process: import("node:child_process").ChildProcess }>}
 */
function startService(data, port) {
  const child = spawn(
    process.execPath,
    [join(ROOT, "dist/service/main.js"), "--port", port, "--data", data, "--with-parent"],
    {
      stdio: ["pipe", "pipe", "inherit"],
      // Ctrl+C in the terminal must not reach the service before the app has ended.
      detached: true,
    },
  );
  return new Promise((done, fail) => {
    child.on("error", fail);
    child.on("exit", (code) => fail(new Error(`The service stopped while starting (exit code ${code}).`)));
    createInterface({ input: child.stdout }).on("line", (line) => {
      if (line.startsWith("{")) done({ origin: JSON.parse(line).origin, process: child });
      else console.log(line);
    });
  });
}
