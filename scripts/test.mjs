// @ts-check
/** `npm test`: types, lint, unit tests and build side by side, then all that opens real windows, on a virtual display. */
import { spawn } from "node:child_process";
import {
  ensureChromium,
  ensurePackages,
  ensureVirtualDisplay,
  ROOT,
  runCommand,
  SetupError,
} from "./setup.mjs";

await runCommand(async () => {
  await ensurePackages();
  await ensureChromium();
  await ensureVirtualDisplay();
  const [isBuilt, ...passed] = await Promise.all([
    step("build", "node", "scripts/build.mjs"),
    step("types of the page", "npx", "tsc", "-p", "tsconfig.page.json"),
    step("types of the page's tests", "npx", "tsc", "-p", "tsconfig.tests.json"),
    step("types of the rest", "npx", "tsc", "-p", "tsconfig.node.json"),
    step("lint", "npx", "biome", "check", "--error-on-warnings"),
    step("unit tests", "npx", "vitest", "run", "--project", "page", "--project", "native"),
  ]);
  if (!isBuilt) throw new SetupError("Not run: the app's tests, because the app could not be built.");
  passed.push(await step("the whole app", "xvfb-run", "-a", "npx", "vitest", "run", "--project", "app"));
  if (passed.includes(false)) process.exitCode = 1;
});

/**
 * Steps that run side by side print their words in one piece, when they have ended.
 * @param {string} name
 * @param {string} command
 * @param {string[]} parameters
 * @returns {Promise<boolean>}
 */
function step(name, command, ...parameters) {
  const started = Date.now();
  return new Promise((done, fail) => {
    const child = spawn(command, parameters, { cwd: ROOT, stdio: ["ignore", "pipe", "pipe"] });
    /** @type {Buffer[]} */
    const output = [];
    child.stdout.on("data", (chunk) => output.push(chunk));
    child.stderr.on("data", (chunk) => output.push(chunk));
    child.on("error", fail);
    child.on("close", (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(0);
      console.log(`\n== ${name}: ${code === 0 ? "passed" : "FAILED"} (${seconds} s)`);
      process.stdout.write(Buffer.concat(output));
      done(code === 0);
    });
  });
}
