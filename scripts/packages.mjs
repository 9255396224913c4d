// @ts-check
/** The packages, and what they were installed for. */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { alone } from "./alone.mjs";
import { checkWritable, PACKAGES, workAsOwner } from "./owner.mjs";
import { holds, ROOT, replaceFile, run, SetupError } from "./setup.mjs";

const STAMP = join(PACKAGES, ".installed");

/** Installs the packages when they are missing, or from another lock file or for another Node.js. */
export async function ensurePackages() {
  workAsOwner();
  if (holds(STAMP, wantedStamp())) return;
  checkWritable(PACKAGES);
  await alone(ROOT, async () => {
    if (holds(STAMP, wantedStamp())) return;
    console.log("Installing packages…");
    const npm = process.platform === "win32" ? "npm.cmd" : "npm";
    const code = await run(npm, ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"], {
      cwd: ROOT,
      stdio: ["ignore", "inherit", "inherit"],
      shell: process.platform === "win32",
    });
    if (code !== 0)
      throw new SetupError("The packages could not be installed; npm's message above says why.");
    notePackages();
  });
}

export function notePackages() {
  replaceFile(STAMP, wantedStamp());
}

/** Packages leave out what this version of Node.js can't run, and another one would miss it. */
function wantedStamp() {
  const lock = readFileSync(join(ROOT, "package-lock.json"));
  return `${createHash("sha256").update(lock).digest("hex")} ${process.version}`;
}
