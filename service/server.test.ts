import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";
import { ORIGIN } from "../contract/deployment";
import { type RunningService, startService } from "./server";

const JSON_BODY = { "content-type": "application/json" };

let data: string;
let service: RunningService;

beforeEach(async () => {
  data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  service = await startService({ data, forTests: true });
});

afterEach(async () => {
  await service.stop();
  await rm(data, { recursive: true });
});

test("describes itself without a token", async () => {
  const answer = await fetch(`${service.origin}/v1/server-info`);
  expect(answer.status).toBe(200);
  expect(await answer.json()).toMatchObject({ registration: "open", accounts: { registration: true } });
});

test("answers unknown addresses and methods with its own error body", async () => {
  for (const path of ["/v1/nothing", "//", "//v1/server-info", "//elsewhere/v1/server-info"]) {
    const unknown = await fetch(service.origin + path);
    expect([path, unknown.status, (await unknown.json()).error.code]).toEqual([path, 404, "not_found"]);
  }
  const method = await fetch(`${service.origin}/v1/server-info`, { method: "DELETE" });
  expect([method.status, (await method.json()).error.code]).toEqual([405, "method_not_allowed"]);
});

test("answers also when the address can't be read", async () => {
  const [response] = await once(get(service.origin, { path: "http://[" }), "response");
  expect(response.resume().statusCode).toBe(400);
});

test("delays, refuses and cuts off the answers that a test names, and only those", async () => {
  const path = "/v1/server-info";
  const order = (body: object) =>
    fetch(`${service.origin}/test/trouble`, {
      method: "POST",
      headers: JSON_BODY,
      body: JSON.stringify(body),
    });

  await order({ kind: "refuse", path, times: 2, status: 429, code: "rate_limited", retryAfter: 7 });
  for (const _ of [1, 2]) {
    const refused = await fetch(service.origin + path);
    expect([refused.status, refused.headers.get("retry-after")]).toEqual([429, "7"]);
    expect(await refused.json()).toMatchObject({ error: { code: "rate_limited" } });
  }

  service.trouble({ kind: "cut", path });
  const cut = await fetch(service.origin + path);
  expect(cut.status).toBe(200);
  await expect(cut.text()).rejects.toThrow();

  service.trouble({ kind: "delay", path, ms: 80 });
  const start = performance.now();
  expect((await fetch(service.origin + path)).status).toBe(200);
  expect(performance.now() - start).toBeGreaterThan(75);

  expect(await (await fetch(service.origin + path)).json()).toHaveProperty("version");
});

test("a body over the limit is refused while it is still being sent", async () => {
  const body = new ReadableStream({
    start(controller) {
      for (let sent = 0; sent < 40; sent++) controller.enqueue(new Uint8Array(64 * 1024));
      controller.close();
    },
  });
  const options = { method: "POST", body, duplex: "half" } as RequestInit;
  const answer = await fetch(`${service.origin}/test/trouble`, options);
  expect([answer.status, (await answer.json()).error.code]).toEqual([413, "too_large"]);
});

test("a long text doesn't keep everybody waiting", async () => {
  const email = `a@${".".repeat(200_000)}@`;
  const body = JSON.stringify({ email, password: "x", deviceName: "Browser" });
  const answer = await fetch(`${service.origin}/v2/auth/login`, { method: "POST", headers: JSON_BODY, body });
  expect((await answer.json()).error).toMatchObject({ code: "invalid_request", details: { field: "email" } });
});

test("a web site whose name leads to this machine gets no answers", async () => {
  const { port } = new URL(service.origin);
  const ask = async (host: string) => {
    const request = get({ port, path: "/v1/server-info", headers: { host } });
    const [answer] = await once(request, "response");
    answer.resume();
    return answer.statusCode;
  };
  expect(await ask(`localhost:${port}`)).toBe(200);
  const foreign = `127.0.0.1.example.test:${port}`;
  expect(await ask(foreign)).toBe(421);

  const headers = { host: foreign, origin: `http://${foreign}` };
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`, { headers });
  const [error] = await once(socket, "error");
  expect(error.message).toContain("421");
});

test("another web site can't lock anybody out, nor ask for anything else", async () => {
  const body = JSON.stringify({ email: "ada@example.test", password: "x", deviceName: "Browser" });
  const signIn = async (headers: Record<string, string>) =>
    (await fetch(`${service.origin}/v2/auth/login`, { method: "POST", headers, body })).status;
  const json = "application/json";
  for (let attempt = 0; attempt < 10; attempt++) {
    // What a browser sends for any site without asking first.
    expect(await signIn({ "content-type": "text/plain" })).toBe(415);
    expect(await signIn({ "content-type": json, origin: "https://example.test" })).toBe(403);
    expect(await signIn({ "content-type": json, origin: "null" })).toBe(403);
  }
  for (const origin of [ORIGIN, service.origin]) {
    expect(await signIn({ "content-type": json, origin })).toBe(401);
  }
  const options = { headers: { origin: "https://example.test" } };
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`, options);
  const [error] = await once(socket, "error");
  expect(error.message).toContain("403");
});

test("the socket closes as unauthorized when the first frame carries no valid token", async () => {
  for (const frame of ['{"t":"auth","token":"made-up"}', '{"t":"ping"}']) {
    const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
    socket.on("open", () => socket.send(frame));
    const code = await new Promise((resolve) => socket.on("close", resolve));
    expect(code).toBe(4401);
  }
});
