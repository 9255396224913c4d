// @ts-check
/** What the commands share. Uses nothing but Node.js. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync, renameSync, statfsSync, writeFileSync } from "node:fs";
import { constants as system } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

export const ROOT = fileURLToPath(new URL("..", import.meta.url)).replace(/[\\/]$/, "");
/** Where the built app lies. */
export const DIST = join(ROOT, "dist");
/** In bytes. The built app alone takes as much. */
const LEAST_ROOM = 20_000_000;

/** A problem that the user can mend; the commands print its text alone. */
export class SetupError extends Error {}

/** @param {() => Promise<unknown>} command */
export async function runCommand(command) {
  try {
    await command();
  } catch (error) {
    if (!(error instanceof SetupError)) throw error;
    console.error(error.message);
    process.exitCode = 1;
  }
}

/**
 * Runs a program to its end and answers its exit code. Who asks this process to end asks the program, too. `hear` gets
 * what the program complains of, where that is piped.
 *
 * @param {string} program
 * @param {string[]} words
 * @param {import("node:child_process").SpawnOptions} options
 * @param {(text: string) => void} [hear]
 * @returns {Promise<number>}
 */
export async function run(program, words, options, hear = () => {}) {
  const child = spawn(program, words, options);
  child.stderr?.setEncoding("utf8").on("data", hear);
  /** @param {NodeJS.Signals} signal */
  const pass = (signal) => child.kill(signal);
  const signals = /** @type {const} */ (["SIGHUP", "SIGINT", "SIGTERM"]);
  for (const signal of signals) process.on(signal, pass);
  const [code, signal] = await once(child, "close");
  for (const signal of signals) process.off(signal, pass);
  return code ?? 128 + system.signals[/** @type {NodeJS.Signals} */ (signal)];
}

/** What fails for want of room says so among many other words, or not at all. */
export function checkRoom() {
  const { bavail, bsize } = statfsSync(ROOT);
  if (bavail * bsize > LEAST_ROOM) return;
  throw new SetupError(`The disk is full. Make half a gigabyte of room for ${ROOT} and start again.`);
}

/** In a process of its own, for what a build takes of memory is given back only at a process's end. */
export async function buildApp() {
  const code = await run(process.execPath, [join(ROOT, "scripts/build.mjs")], { stdio: "inherit" });
  if (code === 0) return;
  checkRoom();
  throw new SetupError("The app could not be built; the message above says why.");
}

/**
 * Whoever reads the file finds it whole, and another project's hard link to it stays as it was.
 *
 * @param {string} file
 * @param {string} text
 */
export function replaceFile(file, text) {
  writeFileSync(`${file}.new`, text, { mode: 0o600 });
  renameSync(`${file}.new`, file);
}

/**
 * @param {string} file
 * @param {string} text
 */
export function holds(file, text) {
  try {
    return readFileSync(file, "utf8") === text;
  } catch {
    return false; // missing, or written by root
  }
}
