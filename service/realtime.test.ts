/*
 * Puts Realtime behind a plain HTTP server on a free local port and talks to it through real
 * WebSocket clients. Each test gets a new server and instance, while the log mock is shared and
 * cleared. A client keeps only the types of the frames it hears, in order, and the tests wait on
 * that list.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { ApiFailure } from "./failure";
import { Realtime } from "./realtime";

let realtime: Realtime;
let server: Server;
const log = vi.fn();

/** A token names its user and device. */
const identify = (token: string) => {
  const [userId = "", deviceId = ""] = token.split("/");
  return { sessionId: token, userId, deviceId };
};

beforeEach(async () => {
  log.mockClear();
  realtime = new Realtime(identify, log);
  server = createServer().on("upgrade", (request, socket, head) => realtime.accept(request, socket, head));
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
});
afterEach(async () => {
  // The sockets have to end first, since close calls back only once the server has no open
  // connections.
  await realtime.stop();
  await new Promise((done) => server.close(done));
});

async function connect(token: string) {
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const heard: string[] = [];
  socket.on("message", (data) => heard.push(JSON.parse(String(data)).t));
  socket.on("open", () => socket.send(JSON.stringify({ t: "auth", token })));
  // The hello goes out after the connection is recorded, so a frame sent from here on reaches it.
  await vi.waitFor(() => expect(heard).toEqual(["hello"]));
  return { socket, heard };
}

test("frames reach the people or the device that they are for, on every connection", async () => {
  const [phone, laptop, other] = [
    await connect("ada/phone"),
    await connect("ada/laptop"),
    await connect("bo/pc"),
  ];
  const again = await connect("ada/phone");
  realtime.sendToUsers(["ada", "cy"], { t: "people" });
  realtime.sendToDevice("phone", { t: "device" });
  // Frames on one connection keep their order, so once this one has come, nothing sent earlier can
  // still be on its way.
  realtime.send({ t: "end" }, () => true);
  await vi.waitFor(() => {
    expect(phone.heard).toEqual(["hello", "people", "device", "end"]);
    expect(again.heard).toEqual(phone.heard);
    expect(laptop.heard).toEqual(["hello", "people", "end"]);
    expect(other.heard).toEqual(["hello", "end"]);
  });
});

test("a failure while handling a frame or a connection is logged and harms nobody", async () => {
  realtime.onOnline(() => {
    throw new Error("no queue");
  });
  realtime.on("typing", async () => {
    throw new Error("no conversation");
  });
  realtime.on("ack", () => {
    throw new ApiFailure(429, "rate_limited", "Too many attempts.");
  });
  const { socket, heard } = await connect("ada/phone");
  for (const t of ["typing", "ack", "unheard-of", "ping"]) socket.send(JSON.stringify({ t }));
  // The ApiFailure of "ack" isn't logged, and "unheard-of" has no handler. The pong, asked for
  // last, shows that the connection outlived them.
  await vi.waitFor(() => expect(heard).toEqual(["hello", "pong"]));
  expect(log.mock.calls.map(([line]) => line.split("\n")[0])).toEqual([
    "A listener of the socket failed: Error: no queue",
    "typing failed: Error: no conversation",
  ]);
});

test("a page that doesn't read is cut off before much has piled up for it", async () => {
  const left = vi.fn();
  realtime.onOffline(left);
  const { socket } = await connect("ada/phone");
  socket.pause();
  const frame = { t: "queue", items: "x".repeat(1024 * 1024) };
  let sent = 0;
  // Each try sends about 1 MiB more. What the system's buffers don't take waits in the server's
  // client, and the first send that finds over 8 MiB there cuts it off.
  await vi.waitFor(() => {
    realtime.sendToDevice("phone", frame);
    sent++;
    expect(left).toHaveBeenCalled();
  });
  expect(sent).toBeLessThan(40);
  expect(realtime.countDevices()).toBe(0);
});
