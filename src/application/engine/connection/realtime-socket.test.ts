import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS, MINUTE_MS } from "../../../../contract/time/durations";
import { RealtimeSocket } from "./realtime-socket";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setInterval", "setTimeout", "Date"] }));

/** A page whose service says what the test tells it to. */
function connect() {
  let hear = (_: object) => {};
  const closings: (string | undefined)[] = [];
  const socket = new RealtimeSocket({
    url: () => "",
    token: () => "token",
    onFrame: () => {},
    onState: () => {},
    onUnauthorized: async () => true,
    createSocket: () => ({
      readyState: WebSocket.OPEN,
      send: () => {},
      close: (_, reason) => void closings.push(reason),
      addEventListener: (type: string, listener: unknown) => {
        const listen = listener as (event: object) => void;
        if (type === "message") hear = (frame) => listen({ data: JSON.stringify(frame) });
      },
    }),
  });
  socket.start();
  onTestFinished(() => {
    socket.stop();
    vi.useRealTimers();
  });
  const say = (...frames: string[]) => {
    for (const t of frames) hear({ t });
  };
  return { socket, closings, say };
}

test.each([
  ["runs as it should", 0],
  ["was a month ahead, and somebody has put it right", -30 * DAY_MS],
])("a line that has died is noticed when the clock %s", (_, change) => {
  const { closings, say } = connect();
  say("hello", "queue.drained");
  vi.setSystemTime(Date.now() + change);
  vi.advanceTimersByTime(2 * MINUTE_MS);
  expect(closings).toContain("stale");
});

test.each<[string, string[], number]>([
  ["has told everything in between", ["queue.drained"], 20],
  ["was only there for a moment in between", [], 40],
])("an absence counts from when the service had nothing left to tell: it %s", (_, told, days) => {
  const { socket, say } = connect();
  say("hello", "queue.drained");
  for (const between of [told, []]) {
    vi.setSystemTime(Date.now() + 20 * DAY_MS);
    socket.reconnectNow();
    say("hello", ...between);
  }
  expect(Math.round(socket.awayMs / DAY_MS)).toBe(days);
});
