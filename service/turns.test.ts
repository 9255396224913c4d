import { once } from "node:events";
import { type AddressInfo, connect, createServer } from "node:net";
import { expect, test } from "vitest";
import { nextTurn } from "./turns";

test("however much long work is under way, others are served after each piece", async () => {
  let round = 0;
  const next = () => {
    round += 1;
    timer = setImmediate(next);
  };
  let timer = setImmediate(next);
  const rounds: number[] = [];
  const work = async () => {
    for (let piece = 0; piece < 3; piece++) {
      await nextTurn();
      rounds.push(round);
    }
  };
  await Promise.all([work(), work(), work()]);
  clearImmediate(timer);
  expect(new Set(rounds).size).toBe(9);
});

test("new connections come in between two pieces, however many are opened at once", async () => {
  let arrived = 0;
  const server = createServer((socket) => {
    arrived += 1;
    socket.on("error", () => {}).destroy();
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const sockets = Array.from({ length: 40 }, () => connect(port, "127.0.0.1").on("error", () => {}));
  let pieces = 0;
  for (; arrived < sockets.length; pieces++) await nextTurn();
  expect(pieces).toBeLessThan(10);
  server.close();
});
