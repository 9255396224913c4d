/*
 * Writes three requests at once to a `Front` behind a real HTTP server, and holds back each answer
 * to see when the next handler starts.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { text } from "node:stream/consumers";
import { afterAll, expect, test, vi } from "vitest";
import { Front } from "./front";
import { Router } from "./router";
import { Troubles } from "./trouble";

const router = new Router();
const front = new Front(
  router,
  new Troubles(),
  new Map(),
  [],
  new Set(),
  async () => {},
  () => {},
);
const server = createServer((request, response) => front.answer(request, response)).listen(0, "127.0.0.1");
await once(server, "listening");
afterAll(() => server.close());

test("whoever asks on over one connection gets one answer after the other, and only then is the next made", async () => {
  const goOn: (() => void)[] = [];
  // Each call leaves its `resolve` here, so the length tells how many handlers have begun.
  router.add({ "GET /letter": () => new Promise((resolve) => goOn.push(() => resolve({ letter: "a" }))) });
  const { port } = server.address() as AddressInfo;
  const socket = connect(port, "127.0.0.1");
  const request = (more: string) => `GET /letter HTTP/1.1\r\nhost: 127.0.0.1:${port}\r\n${more}\r\n`;
  // The last one asks to close, without which `text` would wait for the socket's end.
  socket.write(request("") + request("") + request("connection: close\r\n"));
  const answers = text(socket);
  for (let number = 1; number <= 3; number++) {
    await vi.waitFor(() => expect(goOn).toHaveLength(number));
    // Gives a handler that starts too early a turn of the event loop to show up.
    await new Promise(setImmediate);
    expect(goOn).toHaveLength(number);
    goOn.at(-1)?.();
  }
  expect((await answers).match(/"letter"/g)).toHaveLength(3);
});
