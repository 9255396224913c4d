// @ts-check
/**
 * `npm run bench [-- WORD]`: speed and size as ratios measured in one run, each against its limit, for figures alone mean
 * little on shared machines. Every file in `bench/` adds its rows; with a word only those run whose name holds it.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { ensurePackages } from "./packages.mjs";
import { buildApp, ROOT, runCommand, SetupError } from "./setup.mjs";
import { ensureChromium } from "./system.mjs";

/** @typedef {{ name: string; limit: number; measure: () => number | Promise<number> }} Row */

await runCommand(async () => {
  const word = (process.argv[2] ?? "").toLowerCase();
  await ensureChromium();
  await ensurePackages();
  await buildApp();
  const files = readdirSync(join(ROOT, "scripts/bench")).sort();
  const modules = await Promise.all(files.map((file) => import(`./bench/${file}`)));
  const rows = /** @type {Row[]} */ (modules.flatMap((module) => module.rows));
  const chosen = rows.filter(({ name }) => name.toLowerCase().includes(word));
  if (chosen.length === 0) throw new SetupError(`No row's name holds "${word}".`);

  console.log(`\n${"".padEnd(60)}ratio  at most`);
  for (const row of chosen) {
    if (!(await isWithinLimit(row))) process.exitCode = 1;
  }
});

/** @param {Row} row */
async function isWithinLimit({ name, limit, measure }) {
  try {
    const ratio = await measure();
    const figures = `${ratio.toFixed(2).padStart(7)}${limit.toFixed(2).padStart(9)}`;
    console.log(`${name.padEnd(58)}${figures}${ratio <= limit ? "" : "   TOO MUCH"}`);
    return ratio <= limit;
  } catch (error) {
    if (error instanceof SetupError) throw error;
    // The other rows still tell something.
    console.error(`${name.padEnd(58)} FAILED`, error);
    return false;
  }
}
