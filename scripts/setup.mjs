// @ts-check
/** What the commands need before they can run: packages, a Chromium, a display. Uses nothing but Node.js. */
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { accessSync, constants, existsSync, readFileSync, realpathSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";

export const ROOT = fileURLToPath(new URL("..", import.meta.url)).replace(/[\\/]$/, "");

/** A problem that the user can mend; the commands print its text alone. */
export class SetupError extends Error {}

/** @param {string} moduleUrl */
export function isMain(moduleUrl) {
  return process.argv[1] !== undefined && realpathSync(process.argv[1]) === fileURLToPath(moduleUrl);
}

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

/** Installs the packages when they are missing or from another lock file. */
export function ensurePackages() {
  const stamp = join(ROOT, "node_modules/.installed");
  const wanted = createHash("sha256")
    .update(readFileSync(join(ROOT, "package-lock.json")))
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  console.log("Installing packages…");
  const npm = process.platform === "win32" ? "npm.cmd" : "npm";
  const result = spawnSync(npm, ["ci", "--no-audit", "--no-fund"], {
    cwd: ROOT,
    stdio: ["ignore", "inherit", "inherit"],
    shell: process.platform === "win32",
  });
  if (result.status !== 0)
    throw new SetupError("The packages could not be installed; npm's message above says why.");
  writeFileSync(stamp, wanted);
}

/** Makes sure that a Chromium is on the PATH. */
export function ensureChromium() {
  const names = JSON.parse(readFileSync(join(ROOT, "desktop/chromium/programs.json"), "utf8"));
  ensureProgram(names, ["chromium"], "Vantro runs on Chromium. Install it and start again.");
}

export function ensureVirtualDisplay() {
  ensureProgram(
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
function ensureProgram(names, packages, advice) {
  if (names.some(isOnPath)) return;
  const canInstall = process.getuid?.() === 0 && isOnPath("apt-get");
  if (!canInstall) throw new SetupError(advice);
  console.log(`Installing ${packages.join(" and ")}…`);
  const options = /** @type {import("node:child_process").SpawnSyncOptions} */ ({
    stdio: ["ignore", "ignore", "inherit"],
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
  spawnSync("apt-get", ["update", "-qq"], options);
  spawnSync("apt-get", ["install", "-y", "-qq", ...packages], options);
  if (!names.some(isOnPath)) throw new SetupError(advice);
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
