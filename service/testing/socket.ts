/** The page of a test's person as far as the socket goes: what it hears, and what it says. */
import { once } from "node:events";
import { vi } from "vitest";
import { WebSocket } from "ws";
import type { RunningService } from "../server";

// biome-ignore lint/suspicious/noExplicitAny: the tests' expectations are the check
type Frame = any;

export interface Listener {
  /** All frames of a kind so far. */
  heard(kind: string): Frame[];
  /** Waits for the next frame of a kind, counted from the one before it that was waited for. */
  next(kind: string): Promise<Frame>;
  /** Takes and acknowledges all that waited for this device. Gives its queue items. */
  drain(): Promise<Frame[]>;
  send(frame: object): void;
  close(): Promise<void>;
}

/** Ready when the service has welcomed it. Nothing is acknowledged unless the test does it. */
export async function listen(service: RunningService, { token }: { token: string }): Promise<Listener> {
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
  const frames: Frame[] = [];
  const waitedFor = new Map<string, number>();
  socket.on("message", (data) => frames.push(JSON.parse(String(data))));
  const heard = (kind: string) => frames.filter(({ t }) => t === kind);
  const listener: Listener = {
    heard,
    next: async (kind) => {
      const place = waitedFor.get(kind) ?? 0;
      waitedFor.set(kind, place + 1);
      return await vi.waitUntil(() => heard(kind)[place], { timeout: 20_000, interval: 5 });
    },
    drain: async () => {
      let pages = 0;
      await vi.waitUntil(
        () => {
          for (const { items } of heard("queue").slice(pages)) {
            pages++;
            listener.send({ t: "ack", ids: items.map(({ id }: Frame) => id), backlog: true });
          }
          return heard("queue.drained").length > 0;
        },
        { timeout: 20_000, interval: 5 },
      );
      return heard("queue").flatMap(({ items }) => items);
    },
    send: (frame) => socket.send(JSON.stringify(frame)),
    close: async () => {
      const closed = once(socket, "close");
      socket.close();
      await closed;
    },
  };
  await once(socket, "open");
  listener.send({ t: "auth", token });
  await listener.next("hello");
  return listener;
}
