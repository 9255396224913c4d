/*
 * Runs the install script in a copy of the project with a fake `npm` first on the PATH, which only
 * prints a complaint and exits. What reaches stderr, the exit status and the stamp file then show
 * whether the installation counted as whole.
 */
import { spawnSync } from "node:child_process";
import { cpSync, existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/**
 * npm can warn of this and still exit with 0, so the exit code alone isn't enough.
 */
const UNWRITTEN = "npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device, write";

test.each([
  ["are noted once they are whole", "npm warn deprecated old@1.0.0: Old", 0, ""],
  ["are installed again where npm left out files", `${UNWRITTEN}\n${UNWRITTEN}`, 0, UNWRITTEN],
  ["are installed again after a failure", "npm error code E404", 1, "npm error code E404"],
])("packages %s", (_, complaint, code, told) => {
  const project = mkdtempSync(join(tmpdir(), "vantro-packages-"));
  onTestFinished(() => rmSync(project, { recursive: true }));
  for (const file of ["package.json", "package-lock.json", "scripts"])
    cpSync(file, join(project, file), { recursive: true });
  writeFileSync(join(project, "npm"), `#!/bin/sh\necho "${complaint}" >&2\nexit ${code}`, { mode: 0o700 });
  const { stderr, status } = spawnSync(process.execPath, ["scripts/install.mjs"], {
    cwd: project,
    env: { ...process.env, PATH: `${project}${delimiter}${process.env.PATH}` },
    encoding: "utf8",
  });
  // The complaint printed twice is expected once, because `install` drops repeated lines. An empty
  // `told` expects an empty stderr.
  expect(stderr).toBe(told && `The packages could not be installed.\n${told}\n`);
  expect([status === 0, existsSync(join(project, "node_modules/.installed"))]).toEqual([!told, !told]);
});
