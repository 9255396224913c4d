// @ts-check
/** The packages, and what they were installed for. */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { alone } from "./alone.mjs";
import { checkWritable, PACKAGES, workAsOwner } from "./owner.mjs";
import { checkRoom, holds, ROOT, replaceFile, run, SetupError } from "./setup.mjs";

const STAMP = join(PACKAGES, ".installed");

/** Installs the packages when they are missing, or from another lock file or for another Node.js. */
export async function ensurePackages() {
  workAsOwner();
  if (holds(STAMP, wantedStamp())) return;
  checkWritable(PACKAGES);
  await alone(ROOT, async () => {
    if (holds(STAMP, wantedStamp())) return;
    console.log("Installing packages…");
    await install();
    notePackages();
  });
}

/** npm goes on without the files that it can't write, ends well, and only warns of them. */
const FAILURE = /^npm (?:error|warn tar TAR_ENTRY_ERROR) .*/gm;
const FAILURES_SHOWN = 20;

async function install() {
  // Without our own script, which would note the packages before the warnings are read. No other package has one.
  const words = ["ci", "--include=dev", "--ignore-scripts", "--no-audit", "--no-fund", "--loglevel=warn"];
  const isWindows = process.platform === "win32";
  let said = "";
  const code = await run(
    isWindows ? "npm.cmd" : "npm",
    words,
    { cwd: ROOT, stdio: ["ignore", "inherit", "pipe"], shell: isWindows },
    (text) => {
      said += text;
    },
  );
  // A full disk fails thousands of files with the same words.
  const failures = [...new Set(said.match(FAILURE))].slice(0, FAILURES_SHOWN);
  if (code === 0 && failures.length === 0) return;
  checkRoom();
  throw new SetupError(["The packages could not be installed.", ...failures].join("\n"));
}

export function notePackages() {
  checkRoom();
  replaceFile(STAMP, wantedStamp());
}

/** Packages leave out what this version of Node.js can't run, and another one would miss it. */
function wantedStamp() {
  const lock = readFileSync(join(ROOT, "package-lock.json"));
  return `${createHash("sha256").update(lock).digest("hex")} ${process.version}`;
}
