// @ts-check
/**
 * Builds everything that runs into `dist`, skipping what has not changed since the last build:
 * the page, the host for each runtime with its bridge script, the loopback service, the pictures and the
 * packaged configuration.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { alone } from "./alone.mjs";
import { DIST, ROOT, replaceFile } from "./setup.mjs";
import { stampOf } from "./stamps.mjs";

const STAMPS = join(DIST, ".stamps.json");

const HOST_SOURCES = ["desktop/main", "desktop/preload", "desktop/shared", "contract"];
const TOOLS = ["scripts/targets.mjs", "scripts/artwork.mjs", "scripts/emoji-data.mjs", "package-lock.json"];

/** The files that each part is made of. */
const SOURCES = {
  page: ["src", "public", "desktop/shared", "contract"],
  chromium: [...HOST_SOURCES, "desktop/chromium"],
  electron: HOST_SOURCES,
  service: ["service", "contract"],
};

await alone(ROOT, async () => {
  mkdirSync(DIST, { recursive: true });
  const known = readRecord(STAMPS);
  const stamps = Object.fromEntries(
    Object.entries(SOURCES).map(([name, inputs]) => [name, stampOf([...inputs, ...TOOLS])]),
  );
  const parts = /** @type {(keyof typeof SOURCES)[]} */ (Object.keys(SOURCES));
  const changed = parts.filter((name) => known[name] !== stamps[name]);
  if (changed.length > 0) {
    // A build that fails halfway leaves none of them as it was.
    const unchanged = parts.filter((name) => known[name] === stamps[name]);
    replaceFile(STAMPS, JSON.stringify(Object.fromEntries(unchanged.map((name) => [name, stamps[name]]))));
    await buildParts(changed);
    replaceFile(STAMPS, JSON.stringify(stamps));
  }
  writeConfiguration();
});

/** @param {(keyof typeof SOURCES)[]} names */
async function buildParts(names) {
  const started = Date.now();
  const { BUILDERS } = await import("./targets.mjs");
  await Promise.all(names.map((name) => BUILDERS[name]()));
  console.log(`Built ${names.join(", ")} in ${((Date.now() - started) / 1000).toFixed(1)} s`);
}

function writeConfiguration() {
  const { version } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8"));
  const deployment = JSON.parse(readFileSync(join(ROOT, "contract/deployment.json"), "utf8"));
  const commit = currentCommit();
  const path = join(DIST, "build-info.json");
  const known = readRecord(path);
  if (known.version !== version || known.commit !== commit) {
    const timestamp = new Date().toISOString();
    const info = {
      version,
      commit,
      timestamp,
      channel: "stable",
      distribution: "development",
      updateLab: false,
    };
    writeFileSync(path, JSON.stringify(info, null, 2));
  }
  const network = { origin: deployment.origin, ...deployment.network };
  writeFileSync(join(DIST, "runtime-config.json"), JSON.stringify(network, null, 2));
}

function currentCommit() {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], { cwd: ROOT, encoding: "utf8", stdio: "pipe" }).trim();
  } catch {
    return "0".repeat(40); // built from an archive without its history
  }
}

/**
 * What an earlier build wrote; one that was killed at it may have left anything.
 *
 * @param {string} path
 * @returns {Record<string, string>}
 */
function readRecord(path) {
  try {
    return JSON.parse(readFileSync(path, "utf8")) ?? {};
  } catch {
    return {};
  }
}
