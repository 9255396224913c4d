/*
 * Tests the single-instance lock with real processes, because handing over and crashing can only
 * be seen from outside the process that holds it. Each test compiles the module into a temporary
 * folder next to a small app, and each start of that app prints JSON lines: first whether it got
 * the lock, then what later starts handed over. Waiting for a line also fixes the order, as a
 * start has made its attempt once its first answer is read.
 */
import { spawn } from "node:child_process";
import { readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { transformWithOxc } from "vite";
import { expect, onTestFinished, test } from "vitest";
import { temporaryFolder } from "../testing/files";

/** An app in a process of its own: it prints whether it has the lock, and then what later starts hand over. */
const APP = `
import { requestSingleInstanceLock } from "./single-instance.mjs";
const tell = (value) => console.log(JSON.stringify(value));
const [, , folder, ...links] = process.argv;
const locked = requestSingleInstanceLock(folder, links, (...second) => tell(second));
tell(locked);
if (locked) setInterval(() => {}, 1000);
`;

async function makeApp() {
  const source = join(import.meta.dirname, "single-instance.ts");
  const { code } = await transformWithOxc(readFileSync(source, "utf8"), source);
  const program = temporaryFolder({ "single-instance.mjs": code, "app.mjs": APP });
  return (folder: string, ...links: string[]) => {
    const app = spawn(process.execPath, [join(program, "app.mjs"), folder, ...links], { cwd: program });
    onTestFinished(() => void app.kill("SIGKILL"));
    app.stderr.pipe(process.stderr);
    const lines = createInterface(app.stdout)[Symbol.asyncIterator]();
    const next = async () => JSON.parse((await lines.next()).value);
    // `once` returns the app itself, so the listener is in place before the kill. SIGKILL lets no
    // exit handler run, so the socket file stays behind as after a real crash.
    const crash = () => new Promise((resolve) => app.once("exit", resolve).kill("SIGKILL"));
    return { next, crash, program };
  };
}

test("a later start hands its arguments to the first, in a folder with a path of any length", async () => {
  const start = await makeApp();
  // Forty times five characters make 200, well beyond the 107 bytes that a socket's address may
  // have.
  const folder = join(temporaryFolder(), "long ".repeat(40));

  const first = start(folder);
  expect(await first.next()).toBe(true);
  // The umask 0o177 takes all but 0o600 from the socket, so other users can't connect.
  expect(statSync(join(folder, "instance.sock")).mode & 0o777).toBe(0o600);

  const second = start(folder, "vantro://home", "ü 'quoted'");
  expect(await second.next()).toBe(false);
  expect(await first.next()).toEqual([["vantro://home", "ü 'quoted'"], second.program]);

  const elsewhere = start(temporaryFolder());
  expect(await elsewhere.next()).toBe(true);
});

test("a start after a crash takes the lock over", async () => {
  const start = await makeApp();
  const folder = temporaryFolder();
  const crashed = start(folder);
  expect(await crashed.next()).toBe(true);
  await crashed.crash();

  const next = start(folder);
  expect(await next.next()).toBe(true);
  expect(await start(folder, "vantro://home").next()).toBe(false);
  expect(await next.next()).toEqual([["vantro://home"], next.program]);
});
