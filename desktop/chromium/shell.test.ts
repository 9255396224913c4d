/*
 * Lets `shell.openExternal` meet small scripts named `xdg-open`, put first in the PATH, to see
 * what they receive and how their failure comes back.
 */
import { chmodSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { shell } from "./shell";

/** Puts a program of this name before all others. */
function install(name: string, script: string): string {
  const folder = temporaryFolder({ [name]: `#!/bin/sh\n${script}` });
  chmodSync(join(folder, name), 0o755);
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  return folder;
}

test("an address reaches the opener as one plain argument", async () => {
  const folder = install("xdg-open", `printf '%s|' "$@" > "$(dirname "$0")/opened"`);
  await shell.openExternal("https://example.com/a?b=$(date)&c='d'");
  // One bar at the end means one argument. `$(date)` arrives unexpanded, and the quotes are
  // escaped as in any parsed web address.
  expect(readFileSync(join(folder, "opened"), "utf8")).toBe("https://example.com/a?b=$(date)&c=%27d%27|");
});

test("what can't be opened rejects", async () => {
  install("xdg-open", "exit 3");
  await expect(shell.openExternal("https://example.com")).rejects.toThrow("No program opened");
  // The message differs from the one for exit code 3, so this text was refused as an address and
  // didn't reach the program as an option.
  await expect(shell.openExternal("--version")).rejects.toThrow("Invalid URL");
  vi.stubEnv("PATH", "/nowhere");
  await expect(shell.openExternal("https://example.com")).rejects.toThrow("ENOENT");
});
