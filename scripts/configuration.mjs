// @ts-check
/** Writes what a package says about its build and its network. */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { DIST, ROOT, SetupError } from "./setup.mjs";
import { readRecord } from "./stamps.mjs";

/** @typedef {{ updateKeys: unknown[]; privateUpdatesEnabled: boolean; releaseApproved: boolean; publisherName: string | null }} Network */

/**
 * How a build reaches its users, and why one for this network couldn't update itself.
 *
 * @type {Record<string, (network: Network) => string | false>}
 */
const DISTRIBUTIONS = {
  development: () => false,
  "private-direct": ({ updateKeys, privateUpdatesEnabled }) =>
    (updateKeys.length === 0 || !privateUpdatesEnabled) &&
    'needs the keys that sign its releases in "updateKeys", and "privateUpdatesEnabled"',
  direct: ({ releaseApproved, publisherName }) =>
    !(releaseApproved && publisherName) &&
    'needs "publisherName", whom its installers are signed by, and "releaseApproved"',
};

/** @param {string[]} words the command's options */
export function readDistribution(words) {
  const { distribution, channel } = readOptions(words);
  if (!Object.hasOwn(DISTRIBUTIONS, distribution) || !["stable", "beta", "canary"].includes(channel)) {
    throw new SetupError(
      `Usage: npm run build -- [--distribution ${Object.keys(DISTRIBUTIONS).join("|")}] [--channel stable|beta|canary]`,
    );
  }
  const problem = DISTRIBUTIONS[distribution]?.(readDeployment().network);
  if (problem) throw new SetupError(`A ${distribution} build ${problem} in contract/deployment.json.`);
  return { distribution, channel };
}

/** @param {string[]} words */
function readOptions(words) {
  const distribution = { type: /** @type {const} */ ("string"), default: "development" };
  const channel = { type: /** @type {const} */ ("string"), default: "stable" };
  try {
    return parseArgs({ args: words, options: { distribution, channel } }).values;
  } catch {
    return { distribution: "", channel: "" }; // an unknown option gets the same answer as an unknown value
  }
}

/** @param {ReturnType<typeof readDistribution>} distribution */
export function writeConfiguration({ distribution, channel }) {
  const { version } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8"));
  const build = { version, commit: currentCommit(), channel, distribution, updateLab: false };
  const path = join(DIST, "build-info.json");
  const known = readRecord(path);
  if (Object.entries(build).some(([name, value]) => known[name] !== value)) {
    writeFileSync(path, JSON.stringify({ ...build, timestamp: new Date().toISOString() }, null, 2));
  }
  const { origin, network } = readDeployment();
  writeFileSync(join(DIST, "runtime-config.json"), JSON.stringify({ origin, ...network }, null, 2));
}

function readDeployment() {
  return JSON.parse(readFileSync(join(ROOT, "contract/deployment.json"), "utf8"));
}

function currentCommit() {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], { cwd: ROOT, encoding: "utf8", stdio: "pipe" }).trim();
  } catch {
    return "0".repeat(40); // built from an archive without its history
  }
}
