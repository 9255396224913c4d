/*
 * Tests with real user ids who may write to a project after root has built in it. Each test gets a
 * small project whose folder is somebody's while its `dist` is root's. A snippet then runs against
 * the copied scripts in a child process under a chosen uid, and its stderr and the files' owners
 * are the result.
 */
import { spawnSync } from "node:child_process";
import {
  chmodSync,
  chownSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it } from "vitest";

const SOMEBODY = 65534;
/**
 * Changing the uid takes root, and the other user must be able to run this Node.js too; otherwise
 * the suite is skipped.
 */
const canBeSomebody =
  process.getuid?.() === 0 && spawnSync(process.execPath, ["-e", ""], { uid: SOMEBODY }).status === 0;

/** A project that is somebody's, and in which root has built. */
let project: string;

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), "vantro-owner-"));
  for (const file of ["package.json", "scripts/setup.mjs", "scripts/owner.mjs", "scripts/check-node.cjs"]) {
    cpSync(file, join(project, file));
  }
  mkdirSync(join(project, "dist"));
  writeFileSync(join(project, "dist/old.js"), "");
  // This isn't recursive: `dist` and `dist/old.js` stay root's, which the tests rely on.
  chownSync(project, SOMEBODY, SOMEBODY);
  // `mkdtempSync` lets in only the owner, but one test makes the folder root's while SOMEBODY
  // still has to load its scripts.
  chmodSync(project, 0o755);
});

afterEach(() => rmSync(project, { recursive: true }));

describe.runIf(canBeSomebody)("in somebody's folder", () => {
  it("root works on as the owner, and gives back what it has left there, but nothing beyond", () => {
    const beyond = mkdtempSync(join(tmpdir(), "vantro-beyond-"));
    // The link itself is root's and may change hands, but the folder it leads to must not.
    symlinkSync(beyond, join(project, "dist/way-out"));
    expect(runIn(project, 0, 'workAsOwner(); writeFileSync("dist/new.js", "")')).toBe("");
    expect(["dist", "dist/old.js", "dist/new.js"].map((name) => statSync(join(project, name)).uid)).toEqual([
      SOMEBODY,
      SOMEBODY,
      SOMEBODY,
    ]);
    expect(statSync(beyond).uid).toBe(0);
    rmSync(beyond, { recursive: true });
  });

  // For `dist/me`, `mkdirSync` fails and `findLocked` climbs to the nearest folder that exists, so
  // the message names `dist`.
  it.each([
    ["what root has left", "DIST", /can't write to \S+dist\. .* sudo chown -R "\$\(id -un\)" "\S+"/],
    ["what can't be made in it", 'DIST + "/me"', /can't write to \S+dist\. .* sudo chown -R /],
    ["a folder of root's elsewhere", '"/root/vantro"', /can't write to \/\w*\. Make that folder yours/],
    ["nothing that isn't there yet", "PACKAGES", /^$/],
  ])("the owner is told of %s", (_, folder, words) => {
    expect(runIn(project, SOMEBODY, `checkWritable(${folder})`)).toMatch(words);
  });

  it("whoever finds a project that is root's is told to copy it", () => {
    chownSync(project, 0, 0);
    expect(runIn(project, SOMEBODY, "checkWritable(DIST)")).toMatch(/Copy Vantro to a folder of yours/);
  });
});

/** What the script complains of. */
function runIn(folder: string, uid: number, script: string): string {
  const program = `
    import { writeFileSync } from "node:fs";
    import { DIST, runCommand } from "./scripts/setup.mjs";
    import { checkWritable, PACKAGES, workAsOwner } from "./scripts/owner.mjs";
    await runCommand(async () => { ${script} });`;
  const words = ["--input-type=module", "-e", program];
  return spawnSync(process.execPath, words, { cwd: folder, uid, encoding: "utf8" }).stderr;
}
