// @ts-check
/** Tells whether files have changed, without reading them. */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join, relative } from "node:path";
import { ROOT } from "./setup.mjs";

/** @param {string[]} inputs files and folders of the project */
export function stampOf(inputs) {
  const hash = createHash("sha256");
  for (const path of inputs.map((input) => join(ROOT, input)).filter(existsSync)) {
    const files = statSync(path).isDirectory() ? filesBelow(path).map((file) => join(path, file)) : [path];
    for (const file of files.filter((name) => !name.includes(".test."))) {
      const { size, mtimeMs } = statSync(file);
      hash.update(`${relative(ROOT, file)} ${size} ${mtimeMs}\n`);
    }
  }
  return hash.digest("hex");
}

/** @param {string} folder */
export function filesBelow(folder) {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll("\\", "/"))
    .sort();
}

/**
 * What an earlier build wrote; one that was killed at it may have left anything.
 *
 * @param {string} path
 * @returns {Record<string, unknown>}
 */
export function readRecord(path) {
  try {
    return JSON.parse(readFileSync(path, "utf8")) ?? {};
  } catch {
    return {};
  }
}
