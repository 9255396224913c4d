// @ts-check
/**
 * `npm start`: prepares, builds, and opens the app against a service on this machine.
 *   --as NAME    another profile beside the usual one, so that two people can talk
 *   --inspect    opens the browser's debugging port for Playwright
 *   --pretend-devices   calls get a made-up microphone and camera in place of the machine's
 *   --administrator EMAIL   the account with this address looks after the service
 *   --electron   runs the host on Electron, as every package does
 */
import { createRequire } from "node:module";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { keepService } from "./keep-service.mjs";
import { checkWritable, PROFILES } from "./owner.mjs";
import { ensurePackages } from "./packages.mjs";
import { buildApp, DIST, ROOT, run, runCommand, SetupError } from "./setup.mjs";
import { checkDisplay, ensureChromium, ensureComforts } from "./system.mjs";

if (process.env.npm_lifecycle_event) endWithParent();

await runCommand(async () => {
  const { values: options, positionals: links } = readArguments();
  const { VANTRO_TEST_USER_DATA } = process.env;
  if (process.platform !== "linux" && !options.electron) {
    throw new SetupError(
      "On Windows and macOS Vantro runs on Electron. Start it with: npm run start:electron",
    );
  }
  if (process.platform === "linux") checkDisplay();
  if (!options.electron) await ensureChromium();
  // Who brings a profile is a test or a tool, and wants nothing else installed.
  if (!VANTRO_TEST_USER_DATA) await ensureComforts();
  await ensurePackages();
  const [command, ...words] = appCommand(options);
  await buildApp();

  const profile = resolve(VANTRO_TEST_USER_DATA || join(PROFILES, options.as));
  const records = join(VANTRO_TEST_USER_DATA ? profile : PROFILES, "service");
  checkWritable(profile, 0o700);
  checkWritable(records, 0o700);
  const service = await keepService(records, options.administrator);

  console.log(
    service.isOwn
      ? "Vantro opens. E-mails that the service would send appear here; Ctrl+C ends everything."
      : "Vantro opens. E-mails that the service would send appear in the terminal where it runs already; Ctrl+C ends this one.",
  );
  const code = await run(command, [...words, ...links], {
    stdio: ["pipe", "inherit", "inherit"],
    env: { ...process.env, VANTRO_TEST_USER_DATA: profile, VANTRO_TEST_API_ORIGIN: service.origin },
  });
  await service.stop();
  process.exitCode ||= code;
});

/** npm puts a shell between, which dies of the signal that npm hands on, and tells nobody. */
function endWithParent() {
  const parent = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, "SIGTERM");
  }, 500);
  watch.unref();
}

function readArguments() {
  try {
    const parsed = parseArgs({
      allowPositionals: true,
      options: {
        as: { type: "string", default: "me" },
        inspect: { type: "boolean" },
        "pretend-devices": { type: "boolean" },
        administrator: { type: "string", multiple: true },
        electron: { type: "boolean" },
      },
    });
    if (/^[\w-]{1,40}$/.test(parsed.values.as) && parsed.values.as !== "service") return parsed;
  } catch {
    // An unknown option gets the same answer as an unusable name.
  }
  throw new SetupError(
    "Usage: npm start -- [--as NAME] [--inspect] [--pretend-devices] [--administrator EMAIL]   (NAME: letters, digits, _ and -)",
  );
}

/**
 * @param {ReturnType<typeof readArguments>["values"]} options
 * @returns {[string, ...string[]]}
 */
function appCommand({ electron, inspect, "pretend-devices": pretend }) {
  // Electron takes `--inspect` for itself, and opens the port of the host's script instead of the windows'.
  const port = electron ? "--remote-debugging-port=0" : "--inspect";
  const flags = [...(inspect ? [port] : []), ...(pretend ? ["--use-fake-device-for-media-stream"] : [])];
  if (electron) return [findElectron(), ...flags, ROOT];
  const host = ["--import", join(ROOT, "scripts/with-parent.mjs"), join(DIST, "chromium/main.js")];
  return [process.execPath, ...host, ...flags];
}

/** The package fetches its binary when it is asked for it the first time. */
function findElectron() {
  try {
    return createRequire(import.meta.url)("electron");
  } catch {
    throw new SetupError(
      "Electron's binary could not be fetched; the message above says why. It comes from github.com and needs Node.js 22.12 or newer.",
    );
  }
}
