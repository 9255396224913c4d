// @ts-check
/**
 * `npm start`: prepares, builds, and opens the app against a service on this machine.
 *   --as NAME    another profile beside the usual one, so that two people can talk
 *   --inspect    opens the browser's debugging port for Playwright
 *   --electron   runs the host on Electron, where its binary is installed
 */
import { spawn } from "node:child_process";
import { existsSync, mkdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { ensureChromium, ensurePackages, ROOT, runCommand, SetupError } from "./setup.mjs";

await runCommand(async () => {
  const { values: options, positionals: links } = readArguments();
  const onElectron = options.electron === true;
  if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    throw new SetupError("Vantro needs a display. Without one, start it with: xvfb-run -a npm start");
  }
  ensurePackages();
  if (!onElectron) ensureChromium();
  const electron = onElectron ? findElectron() : null;

  const { build } = await import("./build.mjs");
  await build();

  const { keepService } = await import("./keep-service.mjs");
  const profiles = join(ROOT, ".profiles");
  const profile = resolve(process.env.VANTRO_TEST_USER_DATA || join(profiles, options.as));
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  const service = await keepService(
    process.env.VANTRO_TEST_USER_DATA ? join(profile, "service") : join(profiles, "service"),
  );

  const [command, program] = electron
    ? [electron, ROOT]
    : [process.execPath, join(ROOT, "dist/chromium/main.js")];
  const app = spawn(command, [program, ...(options.inspect ? ["--inspect"] : []), ...links], {
    stdio: ["ignore", "inherit", "inherit"],
    env: { ...process.env, VANTRO_TEST_USER_DATA: profile, VANTRO_TEST_API_ORIGIN: service.origin },
  });
  console.log("Vantro opens. E-mails that the service would send appear here; Ctrl+C ends everything.");
  // The terminal sends Ctrl+C to the app as well; here it only must not end this process before the others.
  process.on("SIGINT", () => app.kill("SIGINT"));
  process.on("SIGTERM", () => app.kill("SIGTERM"));
  const code = await new Promise((done) => app.on("exit", (status) => done(status ?? 0)));
  await service.stop();
  process.exitCode = code;
});

function readArguments() {
  try {
    const parsed = parseArgs({
      allowPositionals: true,
      options: {
        as: { type: "string", default: "me" },
        inspect: { type: "boolean" },
        electron: { type: "boolean" },
      },
    });
    if (/^[\w-]{1,40}$/.test(parsed.values.as) && parsed.values.as !== "service") return parsed;
  } catch {
    // An unknown option gets the same answer as an unusable name.
  }
  throw new SetupError("Usage: npm start -- [--as NAME] [--inspect]   (NAME: letters, digits, _ and -)");
}

function findElectron() {
  const binary = join(
    ROOT,
    "node_modules/electron/dist",
    process.platform === "win32" ? "electron.exe" : "electron",
  );
  if (existsSync(binary)) return binary;
  throw new SetupError(
    "Electron's binary is not installed. Fetch it with: node node_modules/electron/install.js",
  );
}
