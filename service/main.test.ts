import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rename, rm, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { request } from "./testing/client";
import { expectOk, firstDevice } from "./testing/people";

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantro-command-"));
  await symlink(resolve("node_modules"), join(folder, "node_modules"));
  await build({
    configFile: false,
    logLevel: "error",
    build: { ssr: "service/main.ts", outDir: join(folder, "built"), copyPublicDir: false },
  });
});
afterAll(() => rm(folder, { recursive: true }));

/** The command's lines so far, and its exit code with its complaint. */
function run(data: string, ...options: string[]) {
  const args = [join(folder, "built/main.js"), "--data", join(folder, data), ...options];
  const child: ChildProcess = spawn(process.execPath, args, { stdio: ["pipe", "pipe", "pipe"] });
  if (!child.stdout || !child.stderr) throw new Error("The command's output isn't connected");
  const lines: string[] = [];
  const complaints: string[] = [];
  const output = createInterface({ input: child.stdout }).on("line", (line) => lines.push(line));
  createInterface({ input: child.stderr }).on("line", (line) => complaints.push(line));
  const end = once(child, "close").then(([code, signal]) => ({ code, signal, complaints }));
  return { child, lines, end, started: Promise.race([once(output, "line"), end]) };
}

async function start(data: string, ...options: string[]) {
  const running = run(data, ...options);
  await running.started;
  return { ...running, origin: JSON.parse(running.lines[0] ?? "").origin as string };
}

const mara = { name: "Mara", email: "mara@example.test", password: "three blue herons" };

test("the command prints its address and mails, keeps its data, and ends when asked or left alone", async () => {
  const first = await start("kept");
  await expectOk(request(first.origin, "POST /v2/auth/register", mara));
  first.child.kill("SIGTERM");
  expect(await first.end).toEqual({ code: 0, signal: null, complaints: [] });
  const [, mail = "", ...rest] = first.lines;
  const code = /^E-mail to mara@example\.test: .*code (\d{6})$/.exec(mail)?.[1];
  expect([code, rest]).toEqual([expect.any(String), []]);

  const second = await start("kept", "--with-parent");
  await expectOk(request(second.origin, "POST /v2/auth/email/verify", { ...mara, code }));
  expect((await request(second.origin, "POST /test/trouble", {})).status).toBe(404);
  second.child.stdin?.end();
  expect((await second.end).code).toBe(0);
});

test("of several services that start at once on the same data, one stays and the others say why they don't", async () => {
  const all = [1, 2, 3, 4].map(() => run("shared"));
  await Promise.all(all.map(({ started }) => started));
  const winners = all.filter(({ lines }) => lines.length > 0);
  expect(winners).toHaveLength(1);
  for (const { end } of all.filter((one) => !winners.includes(one))) {
    const complaint = expect.stringMatching(
      /^The service could not start: Another service is already running/,
    );
    expect(await end).toEqual({ code: 75, signal: null, complaints: [complaint] });
  }
  for (const { child, end } of winners) {
    child.kill("SIGKILL");
    await end;
  }
  const next = await start("shared");
  next.child.kill();
  await next.end;
});

test("without its key a service leaves the records as they are, and says what is missing", async () => {
  const first = await start("locked");
  await expectOk(request(first.origin, "POST /v2/auth/register", mara));
  first.child.kill();
  await first.end;
  const key = join(folder, "locked/vault.key");
  await rename(key, `${key}.lost`);
  const complaint = expect.stringMatching(/vault\.key is missing.*Move the whole folder away/);
  expect(await run("locked").end).toEqual({ code: 1, signal: null, complaints: [complaint] });
  await rename(`${key}.lost`, key);
  const last = await start("locked");
  last.child.kill();
  expect((await last.end).code).toBe(0);
});

test("what was answered is still there when the process is killed at its work", async () => {
  const first = await start("killed");
  const { origin } = first;
  await expectOk(request(origin, "POST /v2/auth/register", mara));
  const code = first.lines.at(-1)?.slice(-6);
  await expectOk(request(origin, "POST /v2/auth/email/verify", { ...mara, code }));
  const { accessToken } = await expectOk(
    request(origin, "POST /v2/auth/login", { ...mara, deviceName: "Browser" }),
  );
  await firstDevice({ origin }, accessToken);
  let answered = 0;
  const rename = async () => {
    for (let number = 1; ; number++) {
      await expectOk(request(origin, "PATCH /v2/account", { name: String(number) }, accessToken));
      answered = number;
      if (number === 100) first.child.kill("SIGKILL");
    }
  };
  await expect(rename()).rejects.toThrow();
  await first.end;

  const second = await start("killed");
  const { account } = await expectOk(request(second.origin, "GET /v2/account", null, accessToken));
  expect(Number(account.name)).toBeGreaterThanOrEqual(answered);
  second.child.kill();
  await second.end;
});
