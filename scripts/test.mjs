// @ts-check
/** `npm test`: types, lint, unit tests and build side by side, then the whole app under a virtual display. */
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
  ensurePackages();
  ensureChromium();
  ensureVirtualDisplay();
  const results = await Promise.all([
    run("types of the page", "npx", "tsc", "-p", "tsconfig.page.json"),
    run("types of the page's tests", "npx", "tsc", "-p", "tsconfig.tests.json"),
    run("types of the rest", "npx", "tsc", "-p", "tsconfig.node.json"),
    run("lint", "npx", "biome", "check", "--error-on-warnings"),
    run("unit tests", "xvfb-run", "-a", "npx", "vitest", "run", "--project", "page", "--project", "native"),
    run("build", "node", "scripts/build.mjs"),
  ]);
  if (results.includes(false))
    throw new SetupError("Not run: the app's tests, because the steps above failed.");
  const appWorks = await run("the whole app", "xvfb-run", "-a", "npx", "vitest", "run", "--project", "app");
  if (!appWorks) process.exitCode = 1;
});

/**
 * Steps that run side by side print their words in one piece, when they have ended.
 * @param {string} name
 * @param {string} command
 * @param {string[]} parameters
 * @returns {Promise<boolean>}
 */
function run(name, command, ...parameters) {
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
