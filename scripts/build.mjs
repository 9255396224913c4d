// @ts-check
/**
 * Builds everything that runs into `dist`, skipping what has not changed since the last build:
 * the page, the host for each runtime with its bridge script, the loopback service, the pictures and the
 * packaged configuration. `--distribution` and `--channel` say for whom the build is.
 */
import { join } from "node:path";
import { alone } from "./alone.mjs";
import { readDistribution, writeConfiguration } from "./configuration.mjs";
import { checkWritable, RESOURCES } from "./owner.mjs";
import { ensurePackages } from "./packages.mjs";
import { DIST, ROOT, replaceFile, runCommand } from "./setup.mjs";
import { readRecord, stampOf } from "./stamps.mjs";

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

await runCommand(async () => {
  const distribution = readDistribution(process.argv.slice(2));
  await ensurePackages();
  await alone(ROOT, () => build(distribution));
});

/** @param {ReturnType<typeof readDistribution>} distribution */
async function build(distribution) {
  checkWritable(DIST);
  checkWritable(RESOURCES);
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
  writeConfiguration(distribution);
}

/** @param {(keyof typeof SOURCES)[]} names */
async function buildParts(names) {
  const started = Date.now();
  const { BUILDERS } = await import("./targets.mjs");
  await Promise.all(names.map((name) => BUILDERS[name]()));
  console.log(`Built ${names.join(", ")} in ${((Date.now() - started) / 1000).toFixed(1)} s`);
}
