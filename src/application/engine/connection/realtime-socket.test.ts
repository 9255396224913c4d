import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { MINUTE_MS } from "../../../../contract/time/durations";
import { RealtimeSocket } from "./realtime-socket";

// `Date` has to be faked too, because each heartbeat compares it with the time of the last frame.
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
  return { closings, say: (t: string) => hear({ t }) };
}

test("a line that has died is noticed", () => {
  const { closings, say } = connect();
  say("hello");
  // Heartbeats come every 25 seconds and 70 seconds of silence are allowed, so the third one, at
  // 75 seconds, closes the line.
  vi.advanceTimersByTime(2 * MINUTE_MS);
  expect(closings).toContain("stale");
});
