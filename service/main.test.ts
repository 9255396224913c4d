import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { request } from "./testing/client";
import { expectOk } from "./testing/people";

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantro-command-"));
  await build({
    configFile: false,
    logLevel: "error",
    ssr: { noExternal: true },
    build: { ssr: "service/main.ts", outDir: join(folder, "built"), copyPublicDir: false },
  });
});
afterAll(() => rm(folder, { recursive: true }));

async function run(...options: string[]) {
  const args = [join(folder, "built/main.js"), "--data", join(folder, "data"), ...options];
  const child: ChildProcess = spawn(process.execPath, args, { stdio: ["pipe", "pipe", "inherit"] });
  if (!child.stdout) throw new Error("The command's output isn't connected");
  const lines: string[] = [];
  const output = createInterface({ input: child.stdout }).on("line", (line) => lines.push(line));
  await once(output, "line");
  return { child, lines, origin: JSON.parse(lines[0] ?? "").origin as string, exit: once(child, "exit") };
}

test("the command prints its address and mails, keeps its data, and ends when asked or left alone", async () => {
  const person = { name: "Mara", email: "mara@example.test", password: "three blue herons" };
  const first = await run();
  await expectOk(request(first.origin, "POST /v2/auth/register", person));
  first.child.kill("SIGTERM");
  expect(await first.exit).toEqual([0, null]);
  const [, mail = "", ...rest] = first.lines;
  const code = /^E-mail to mara@example\.test: .*code (\d{6})$/.exec(mail)?.[1];
  expect([code, rest]).toEqual([expect.any(String), []]);

  const second = await run("--with-parent");
  await expectOk(request(second.origin, "POST /v2/auth/email/verify", { ...person, code }));
  expect((await request(second.origin, "POST /test/trouble", {})).status).toBe(404);
  second.child.stdin?.end();
  expect(await second.exit).toEqual([0, null]);
});
