// @ts-check
/** What the commands need before they can run: packages, a Chromium, a display. Uses nothing but Node.js. */
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { accessSync, constants, existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { constants as system } from "node:os";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { alone } from "./alone.mjs";

export const ROOT = fileURLToPath(new URL("..", import.meta.url)).replace(/[\\/]$/, "");
/** Where the built app lies. */
export const DIST = join(ROOT, "dist");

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
 * Runs a program to its end and answers its exit code. Who asks this process to end asks the program, too.
 *
 * @param {string} program
 * @param {string[]} words
 * @param {import("node:child_process").SpawnOptions} options
 * @returns {Promise<number>}
 */
export async function run(program, words, options) {
  const child = spawn(program, words, options);
  /** @param {NodeJS.Signals} signal */
  const pass = (signal) => child.kill(signal);
  const signals = /** @type {const} */ (["SIGHUP", "SIGINT", "SIGTERM"]);
  for (const signal of signals) process.on(signal, pass);
  const [code, signal] = await once(child, "exit");
  for (const signal of signals) process.off(signal, pass);
  return code ?? 128 + system.signals[/** @type {NodeJS.Signals} */ (signal)];
}

/** Installs the packages when they are missing or from another lock file. */
export async function ensurePackages() {
  const stamp = join(ROOT, "node_modules/.installed");
  const wanted = createHash("sha256")
    .update(readFileSync(join(ROOT, "package-lock.json")))
    .digest("hex");
  if (holds(stamp, wanted)) return;
  await alone(ROOT, async () => {
    if (holds(stamp, wanted)) return;
    console.log("Installing packages…");
    const npm = process.platform === "win32" ? "npm.cmd" : "npm";
    const code = await run(npm, ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
      cwd: ROOT,
      stdio: ["ignore", "inherit", "inherit"],
      shell: process.platform === "win32",
    });
    if (code !== 0)
      throw new SetupError("The packages could not be installed; npm's message above says why.");
    replaceFile(stamp, wanted);
  });
}

/** In a process of its own, for what a build takes of memory is given back only at a process's end. */
export async function buildApp() {
  const code = await run(process.execPath, [join(ROOT, "scripts/build.mjs")], { stdio: "inherit" });
  if (code !== 0) throw new SetupError("The app could not be built; the message above says why.");
}

/** Makes sure that a Chromium is on the PATH. */
export function ensureChromium() {
  const names = JSON.parse(readFileSync(join(ROOT, "desktop/chromium/programs.json"), "utf8"));
  return ensureProgram(names, ["chromium"], "Vantro runs on Chromium. Install it and start again.");
}

export function ensureVirtualDisplay() {
  return ensureProgram(
    ["xvfb-run"],
    ["xvfb", "xauth"],
    "The tests need a virtual display. Install Xvfb with xvfb-run.",
  );
}

/**
 * @param {string[]} names any of these programs will do
 * @param {string[]} packages Debian's packages that bring one
 * @param {string} advice
 */
async function ensureProgram(names, packages, advice) {
  if (names.some(isOnPath)) return;
  if (canInstall())
    await alone(ROOT, async () => {
      if (!names.some(isOnPath)) await install(packages);
    });
  if (!names.some(isOnPath)) throw new SetupError(advice);
}

/** Debian's package for scripts of the app's languages that a plain system has no glyphs for. */
const FONTS = {
  "fonts-noto-core": ["ar", "bn", "hi", "th", "ur"],
  "fonts-noto-cjk": ["ja", "ko", "zh-cn", "zh-tw"],
  "fonts-noto-color-emoji": ["und-zsye"],
};

/**
 * Installs what the app can do without: glyphs, and the way to the desktop's keyring. Because it takes time, it is looked
 * for once after the packages were installed, and again when the system has got a desktop since.
 */
export async function ensureComforts() {
  const stamp = join(ROOT, "node_modules/.comforts");
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const hasDesktop =
    Boolean(DBUS_SESSION_BUS_ADDRESS) || existsSync(join(XDG_RUNTIME_DIR || "/nowhere", "bus"));
  const situation = hasDesktop ? "desktop" : "no desktop";
  if (process.platform !== "linux" || holds(stamp, situation)) return;
  await alone(ROOT, async () => {
    if (holds(stamp, situation)) return;
    const missing = missingFonts();
    if (hasDesktop && !isOnPath("secret-tool")) missing.push("libsecret-tools");
    if (missing.length > 0 && canInstall()) await install(missing);
    else if (missing.length > 0) console.log(`Vantro does more with these installed: ${missing.join(", ")}`);
    replaceFile(stamp, situation);
  });
}

function missingFonts() {
  const known = spawnSync("fc-list", [":", "lang"], { encoding: "utf8" }).stdout ?? "";
  const languages = new Set(known.split(/[\n:=|]+/));
  return Object.entries(FONTS)
    .filter(([, needed]) => !needed.every((language) => languages.has(language)))
    .map(([name]) => name);
}

function canInstall() {
  return process.getuid?.() === 0 && isOnPath("apt-get");
}

/** @param {string[]} packages */
async function install(packages) {
  console.log(`Installing ${packages.join(", ")}…`);
  for (const words of [["update"], ["install", "-y", ...packages]]) {
    const aptGet = spawn("apt-get", ["-qq", "-o", "DPkg::Lock::Timeout=300", ...words], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      // Whoever ends this command must not end this, for half-installed packages keep others from being installed.
      detached: true,
    });
    await once(aptGet, "exit");
  }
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
function holds(file, text) {
  return existsSync(file) && readFileSync(file, "utf8") === text;
}

/** @param {string} name */
function isOnPath(name) {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
