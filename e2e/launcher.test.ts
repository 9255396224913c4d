/** What `npm start` does around the app: one service for all profiles, and an end for everything. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { cp, mkdir, mkdtemp, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import { keepService } from "../scripts/keep-service.mjs";
import { LONGEST_START, programsUsing } from "./start-app";

let folder: string;
let data: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantro-launcher-"));
  data = join(folder, "service");
  await mkdir(data);
  return () => rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

const answers = (origin: string) =>
  fetch(`${origin}/v1/server-info`).then(
    ({ ok }) => ok,
    () => false,
  );

it("starts at the same moment share one service, which the last of them ends", async () => {
  const [one, other] = await Promise.all([keepService(data), keepService(data)]);
  expect(one.origin).toBe(other.origin);
  await one.stop();
  await expect.poll(() => answers(other.origin)).toBe(true);
  await other.stop();
  expect(await answers(other.origin)).toBe(false);
});

it("whoever else answers at the remembered address is left alone, and an unreadable one is made anew", async () => {
  const asked: string[] = [];
  const stranger = createServer(({ url = "" }, response) => {
    asked.push(url);
    response.end(JSON.stringify({ proof: "trust me" }));
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void stranger.close());
  await once(stranger, "listening");
  const taken = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`;
  const { dev, ino } = await stat(data);
  for (const remembered of [taken, "http://127.0.0.1:70000", "\0"]) {
    await writeFile(join(data, "address"), `${remembered} ${dev}:${ino}`);
    const { origin, stop } = await keepService(data);
    expect([origin !== taken, await answers(origin)]).toEqual([true, true]);
    await stop();
    expect(await readFile(join(data, "address"), "utf8")).toBe(`${origin} ${dev}:${ino}`);
  }
  expect(asked).toEqual([expect.stringMatching(/^\/proof\//)]);
});

it("a copy of the folder has a service of its own, whichever was first, and a moved folder keeps its address", async () => {
  const original = await keepService(data);
  const copy = join(folder, "copy");
  await cp(data, copy, { recursive: true });
  const beside = await keepService(copy);
  expect(beside.origin).not.toBe(original.origin);
  expect([await answers(original.origin), await answers(beside.origin)]).toEqual([true, true]);
  await original.stop();
  // Another app of the original may still look for its service there.
  const second = join(folder, "second copy");
  await cp(data, second, { recursive: true });
  const alone = await keepService(second);
  expect(alone.origin).not.toBe(original.origin);
  await Promise.all([beside.stop(), alone.stop()]);

  const moved = join(folder, "moved");
  await rename(data, moved);
  const again = await keepService(moved);
  expect(again.origin).toBe(original.origin);
  await again.stop();
});

it("a copy that took the original's address isn't taken for its service", async () => {
  const copy = join(folder, "copy");
  await (await keepService(data)).stop();
  await cp(data, copy, { recursive: true });
  const beside = await keepService(copy);
  const { dev, ino } = await stat(data);
  await writeFile(join(data, "address"), `${beside.origin} ${dev}:${ino}`);
  const original = await keepService(data);
  expect(original.origin).not.toBe(beside.origin);
  await Promise.all([beside.stop(), original.stop()]);
});

it("the app ends with its launcher, even a killed one, and the launcher tells of a killed app", async () => {
  const killed = await launch();
  killed.kill("SIGKILL");
  await expect.poll(() => programsUsing(folder)).toEqual([]);

  const next = await launch();
  const app = (await programsUsing(folder)).find(({ command }) => command.includes("dist/chromium/main.js"));
  process.kill(app?.id ?? Number.NaN, "SIGKILL");
  expect(await once(next, "exit")).toEqual([137, null]);
  await expect.poll(() => programsUsing(folder)).toEqual([]);
});

it("Electron opens the app's folder, and with --inspect the port of its windows", async () => {
  const electron = join(folder, "electron");
  await writeFile(electron, '#!/bin/sh\nprintf "%s\\n" "$@"', { mode: 0o700 });
  const launcher = spawn(process.execPath, ["scripts/start.mjs", "--electron", "--inspect", "vantro://m/1"], {
    stdio: ["ignore", "pipe", "inherit"],
    env: { ...process.env, VANTRO_TEST_USER_DATA: folder, ELECTRON_OVERRIDE_DIST_PATH: folder },
  });
  const printed = await text(launcher.stdout);
  expect(printed.trim().split("\n").slice(-3)).toEqual([
    "--remote-debugging-port=0",
    process.cwd(),
    "vantro://m/1",
  ]);
});

/** Starts everything and waits for the window. */
async function launch(): Promise<ChildProcess> {
  const portFile = join(folder, "DevToolsActivePort");
  await rm(portFile, { force: true });
  const launcher = spawn(process.execPath, ["scripts/start.mjs", "--inspect"], {
    stdio: "ignore",
    env: { ...process.env, VANTRO_TEST_USER_DATA: folder, DBUS_SESSION_BUS_ADDRESS: "", XDG_RUNTIME_DIR: "" },
  });
  onTestFinished(() => void launcher.kill());
  await expect.poll(() => existsSync(portFile), { timeout: LONGEST_START }).toBe(true);
  return launcher;
}
