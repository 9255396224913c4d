/*
 * A bare HTTP server is asked over a raw socket that reads nothing at first. Each test puts its
 * own handler into `answer`, which the server looks up at every request, so that has to happen
 * before `ask`. One test counts how far a source gets without a reader, the other watches a call
 * whose client goes away.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { type AddressInfo, connect, type Socket } from "node:net";
import { setTimeout } from "node:timers/promises";
import { afterAll, expect, test, vi } from "vitest";
import { Call } from "./http";
import { StreamedAnswer } from "./streamed-answer";

const MB = 2 ** 20;

let answer = (_: IncomingMessage, __: ServerResponse): void => {};
const server = createServer((request, response) => answer(request, response)).listen(0, "127.0.0.1");
await once(server, "listening");
const { port } = server.address() as AddressInfo;
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

/** Asks, and reads nothing until it is told to. */
function ask(): Socket {
  const socket = connect(port, "127.0.0.1").pause();
  // A socket's error without a listener would be thrown and end the test run.
  socket.on("error", () => {});
  socket.write(`GET / HTTP/1.1\r\nhost: 127.0.0.1:${port}\r\n\r\n`);
  return socket;
}

test("a file is only read as far as its reader has come", async () => {
  const pieces = 200;
  let read = 0;
  async function* file() {
    // `read` grows only when the next piece is asked for, so it counts the pieces already taken
    // and passed.
    for (; read < pieces; read++) yield Buffer.alloc(MB);
  }
  answer = (request, response) => new StreamedAnswer(200, {}, pieces * MB, file).send(request, response);
  const idle = ask();
  await vi.waitFor(() => expect(read).toBeGreaterThan(0));
  // Time enough for a source that nobody holds back to run far ahead.
  await setTimeout(200);
  // The system keeps a few of them for the connection.
  expect(read).toBeLessThan(pieces / 2);
  let size = 0;
  idle.on("data", (bytes) => {
    size += bytes.length;
  });
  idle.resume();
  // More than the 200 MB of the pieces, because the raw socket also counts the bytes of the
  // headers.
  await vi.waitFor(() => expect(size).toBeGreaterThan(pieces * MB), { timeout: 10_000 });
  idle.destroy();
});

test("the service notices who has hung up", async () => {
  const arrived = new Promise<Call>((resolve) => {
    answer = (request) => resolve(new Call(request, new URL("http://127.0.0.1/"), "", {}));
  });
  const socket = ask();
  const call = await arrived;
  expect(call.isAbandoned).toBe(false);
  socket.destroy();
  await vi.waitFor(() => expect(call.isAbandoned).toBe(true));
});
