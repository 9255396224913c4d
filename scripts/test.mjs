// @ts-check
/** `npm test`: types, lint, unit tests and build side by side, then all that opens real windows, on a virtual display. */
import { spawn } from "node:child_process";
import { ensurePackages } from "./packages.mjs";
import { ROOT, run, runCommand, SetupError } from "./setup.mjs";
import { ensureChromium, ensureVirtualDisplay } from "./system.mjs";

const REMIND_EVERY = 30_000;

/** @type {Set<string>} */
const running = new Set();
/** @type {string[]} */
const failed = [];

await runCommand(async () => {
  await ensureChromium();
  await ensureVirtualDisplay();
  await ensurePackages();
  console.log(
    "Building, checking types and style, and running the unit tests. The whole app follows: some minutes in all.",
  );
  const reminder = setInterval(() => console.log(`Still at it: ${[...running].join(", ")}`), REMIND_EVERY);
  reminder.unref();
  await Promise.all([
    step("build", "node", "scripts/build.mjs"),
    step("types of the page", "npx", "tsc", "-p", "tsconfig.page.json"),
    step("types of the page's tests", "npx", "tsc", "-p", "tsconfig.tests.json"),
    step("types of the rest", "npx", "tsc", "-p", "tsconfig.node.json"),
    step("lint", "npx", "biome", "check", "--error-on-warnings"),
    step("unit tests", "npx", "vitest", "run", "--reporter=minimal", "--project=page", "--project=native"),
  ]);
  clearInterval(reminder);
  if (failed.includes("build")) {
    throw new SetupError("Not run: the app's tests, because the app could not be built.");
  }
  console.log("\n== the whole app, in windows that nobody sees");
  // A line for each file, as soon as it has ended.
  const reporter = ["--reporter=default", "--slowTestThreshold=120000"];
  const app = ["-a", "npx", "vitest", "run", ...reporter, "--project", "app"];
  const code = await run("xvfb-run", app, { cwd: ROOT, stdio: ["ignore", "inherit", "inherit"] });
  if (failed.length > 0) console.error(`FAILED before, see above: ${failed.join(", ")}`);
  if (code !== 0 || failed.length > 0) process.exitCode = 1;
});

/**
 * Steps that run side by side print their words in one piece, when they have ended. What one complained of that passed,
 * such as the failures that its tests look for, is of no use to anybody.
 *
 * @param {string} name
 * @param {string} command
 * @param {string[]} parameters
 * @returns {Promise<void>}
 */
function step(name, command, ...parameters) {
  const started = Date.now();
  running.add(name);
  return new Promise((done, fail) => {
    const child = spawn(command, parameters, { cwd: ROOT, stdio: ["ignore", "pipe", "pipe"] });
    /** @type {Buffer[]} */
    const results = [];
    /** @type {Buffer[]} */
    const all = [];
    child.stdout.on("data", (chunk) => results.push(chunk) && all.push(chunk));
    child.stderr.on("data", (chunk) => all.push(chunk));
    child.on("error", fail);
    child.on("close", (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(0);
      console.log(`\n== ${name}: ${code === 0 ? "passed" : "FAILED"} (${seconds} s)`);
      process.stdout.write(Buffer.concat(code === 0 ? results : all));
      running.delete(name);
      if (code !== 0) failed.push(name);
      done();
    });
  });
}
