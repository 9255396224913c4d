// @ts-check
/**
 * The loopback service for the started app. Apps of several profiles share one: the first start runs it, later ones use
 * it, and when its owner leaves, one of the others takes it over at the same address. Which of them runs it is settled by
 * the service, for it refuses records that another one has open.
 */
import { spawn } from "node:child_process";
import { createDecipheriv, randomUUID } from "node:crypto";
import { once } from "node:events";
import { readFileSync, statSync } from "node:fs";
import { get } from "node:http";
import { createServer } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { text } from "node:stream/consumers";
import { setInterval, setTimeout } from "node:timers/promises";
import { DIST, replaceFile, SetupError } from "./setup.mjs";

/** The file in the data folder that names where its service answers, and the folder, for a copy has this file, too. */
const ADDRESS = "address";
const LOOK_EVERY = 2000;
const ANSWER_LIMIT = 2000;
/** How long a service of somebody else may take until it answers or has ended. */
const PATIENCE = 30_000;
/** The service's exit code when another one has the records. */
const RECORDS_IN_USE = 75;

/** @typedef {import("node:child_process").ChildProcess} ChildProcess */

/**
 * @param {string} data the folder that holds the service's records
 * @param {readonly string[]} administrators the e-mail addresses of those who look after the service
 */
export async function keepService(data, administrators = []) {
  let { origin, own } = await settle(data, administrators);
  if (!own && administrators.length > 0) {
    console.error("The service runs already, with the administrators that it was started with.");
  }
  const watch = new AbortController();

  const look = async () => {
    if (own && isRunning(own)) return;
    const answerer = await ask(origin, data);
    if (answerer === "stranger") leave();
    if (answerer !== "nobody") return;
    const { port } = new URL(origin);
    if (!(await isFree(port))) return;
    own = (await startService(data, port, administrators))?.own ?? null;
    if (own) console.log("E-mails that the service would send appear here from now on.");
  };
  const watching = (async () => {
    for await (const _ of setInterval(LOOK_EVERY, null, { signal: watch.signal })) {
      await look().catch((error) => console.error(error.message));
    }
  })().catch(() => {}); // it ends by being aborted

  return {
    origin,
    /** It was started here, and tells of its e-mails here. */
    isOwn: own !== null,
    async stop() {
      watch.abort();
      await watching;
      if (!own || !isRunning(own)) return;
      own.kill("SIGTERM");
      await once(own, "exit");
    },
  };
}

/** The open app would go on sending its session's tokens to the address. */
function leave() {
  console.error("Another program has taken the address of Vantro's service. Start Vantro again.");
  process.exitCode = 1;
  process.kill(process.pid, "SIGTERM");
}

/**
 * @param {string} data
 * @param {readonly string[]} administrators
 * @returns {Promise<{ origin: string; own: ChildProcess | null }>}
 */
async function settle(data, administrators) {
  const deadline = Date.now() + PATIENCE;
  while (Date.now() < deadline) {
    const known = readAddress(data);
    if (known && (await ask(known, data)) === "service") return { origin: known, own: null };
    const port = known ? new URL(known).port : "0";
    const started = await startService(data, (await isFree(port)) ? port : "0", administrators);
    if (started) {
      replaceFile(join(data, ADDRESS), `${started.origin} ${nameOf(data)}`);
      return started;
    }
    await setTimeout(100);
  }
  throw new SetupError(
    `Another service has the records in ${data} but doesn't answer. End it and start again.`,
  );
}

/**
 * Who answers at the address. The service proves that it can read its own folder, and that it is this one.
 *
 * @param {string} origin
 * @param {string} data
 * @returns {Promise<"service" | "stranger" | "nobody">}
 */
async function ask(origin, data) {
  const nonce = randomUUID();
  let answer;
  try {
    const request = get(`${origin}/proof/${nonce}`, { signal: AbortSignal.timeout(ANSWER_LIMIT) });
    request.on("error", () => {}); // may come after the first wait, and the second hears of it, too
    const [response] = await once(request, "response");
    answer = await text(response);
  } catch {
    return "nobody";
  }
  try {
    const key = readFileSync(join(data, "vault.key"));
    const expected = `${origin} ${nonce} ${nameOf(data)}`;
    return unseal(JSON.parse(answer).proof, key) === expected ? "service" : "stranger";
  } catch {
    return "stranger";
  }
}

/**
 * What a folder keeps where it is moved, and shares with no copy.
 *
 * @param {string} folder
 */
function nameOf(folder) {
  const { dev, ino } = statSync(folder, { bigint: true });
  return `${dev}:${ino}`;
}

/**
 * Opens what the service's vault has sealed.
 *
 * @param {string} sealed
 * @param {Buffer} key
 */
function unseal(sealed, key) {
  const bytes = Buffer.from(sealed, "base64");
  const opener = createDecipheriv("aes-256-gcm", key, bytes.subarray(0, 12), { authTagLength: 16 });
  opener.setAuthTag(bytes.subarray(12, 28));
  return Buffer.concat([opener.update(bytes.subarray(28)), opener.final()]).toString("utf8");
}

/**
 * Answers null when another service has the records.
 *
 * @param {string} data
 * @param {string} port
 * @param {readonly string[]} administrators
 * @returns {Promise<{ origin: string; own: ChildProcess } | null>}
 */
function startService(data, port, administrators) {
  const staff = administrators.flatMap((email) => ["--administrator", email]);
  const options = ["--port", port, "--data", data, "--with-parent", ...staff];
  const own = spawn(process.execPath, [join(DIST, "service/main.js"), ...options], {
    stdio: ["pipe", "pipe", "pipe"],
    // Ctrl+C in the terminal must not reach the service before the app has ended.
    detached: true,
    // On Windows it would open a terminal of its own.
    windowsHide: true,
  });
  let complaint = "";
  own.stderr.setEncoding("utf8").on("data", (words) => {
    complaint += words;
  });
  return new Promise((done, fail) => {
    own.on("error", fail);
    own.on("close", (code) => {
      if (code === RECORDS_IN_USE) done(null);
      else fail(new SetupError(complaint.trim()));
    });
    const output = createInterface({ input: own.stdout });
    output.once("line", (address) => {
      output.on("line", console.log);
      process.stderr.write(complaint);
      own.stderr.removeAllListeners("data").pipe(process.stderr);
      done({ origin: JSON.parse(address).origin, own });
    });
  });
}

/** @param {ChildProcess} program */
function isRunning({ exitCode, signalCode }) {
  return exitCode === null && signalCode === null;
}

/**
 * @param {string} port
 * @returns {Promise<boolean>}
 */
function isFree(port) {
  return new Promise((done) => {
    const server = createServer();
    server.on("error", () => done(false));
    server.listen(Number(port), "127.0.0.1", () => server.close(() => done(true)));
  });
}

/**
 * The address of the last run, which apps that are still open go on using.
 *
 * @param {string} data
 */
function readAddress(data) {
  try {
    const [address = "", folder] = readFileSync(join(data, ADDRESS), "utf8").split(" ");
    if (folder !== nameOf(data)) return null;
    return /^http:\/\/127\.0\.0\.1:\d{1,5}$/.test(address) ? new URL(address).origin : null;
  } catch {
    return null;
  }
}
