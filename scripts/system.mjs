// @ts-check
/** What the commands need of the system: a Chromium, a display, fonts. Root gets it installed, others are told how. */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { accessSync, constants, existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { alone } from "./alone.mjs";
import { checkWritable, isGuest, ownersRuntime, PROFILES } from "./owner.mjs";
import { holds, ROOT, replaceFile, SetupError } from "./setup.mjs";

/** Makes sure that a Chromium is on the PATH. */
export function ensureChromium() {
  const names = JSON.parse(readFileSync(join(ROOT, "desktop/chromium/programs.json"), "utf8"));
  return ensureProgram(names, ["chromium"], "Vantro runs on Chromium. Install it and start again.");
}

/** Debian's packages for a display that nobody sees. */
const VIRTUAL_DISPLAY = ["xvfb", "xauth"];

export function ensureVirtualDisplay() {
  const advice = "The tests need a virtual display. Install Xvfb with xvfb-run.";
  return ensureProgram(["xvfb-run"], VIRTUAL_DISPLAY, advice);
}

export function checkDisplay() {
  if (process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  const advice = "Vantro needs a display. Without one, start it with: xvfb-run -a npm start";
  throw new SetupError(isOnPath("xvfb-run") ? advice : withCommand(advice, VIRTUAL_DISPLAY));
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
  if (!names.some(isOnPath)) throw new SetupError(withCommand(advice, packages));
}

/**
 * The sentence, with what installs the packages on Debian.
 *
 * @param {string} sentence
 * @param {string[]} packages
 */
function withCommand(sentence, packages) {
  return isOnPath("apt-get") ? `${sentence}\n\n    sudo apt install ${packages.join(" ")}\n` : sentence;
}

/** Debian's package for scripts of the app's languages that a plain system has no glyphs for. */
const FONTS = {
  "fonts-noto-core": ["ar", "bn", "hi", "th", "ur"],
  "fonts-noto-cjk": ["ja", "ko", "zh-cn", "zh-tw"],
  "fonts-noto-color-emoji": ["und-zsye"],
};

/**
 * Installs what the app can do without: glyphs, and the way to the desktop's keyring. Because it takes time, it is looked
 * for once, and again when the system has got a desktop since.
 */
export async function ensureComforts() {
  const stamp = join(PROFILES, ".comforts");
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const hasDesktop =
    Boolean(DBUS_SESSION_BUS_ADDRESS) || existsSync(join(XDG_RUNTIME_DIR || ownersRuntime(), "bus"));
  const situation = hasDesktop ? "desktop" : "no desktop";
  if (process.platform !== "linux" || holds(stamp, situation)) return;
  await alone(ROOT, async () => {
    if (holds(stamp, situation)) return;
    const missing = missingFonts();
    if (hasDesktop && !isOnPath("secret-tool")) missing.push("libsecret-tools");
    if (missing.length > 0 && canInstall()) await install(missing);
    else if (missing.length > 0) {
      console.log(withCommand(`Vantro does more with these installed: ${missing.join(", ")}`, missing));
    }
    if (isGuest()) return;
    checkWritable(PROFILES, 0o700);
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
