import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Ringtone } from "./ringtone";

/** What sounds, and when; the sound file is missing. */
const tones: { hertz: number; at: number }[] = [];
let open = 0;

class Context {
  state = "running";
  currentTime = 10;
  destination = {};
  constructor() {
    open += 1;
  }
  resume = async () => {};
  close = async () => {
    open -= 1;
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  const connect = (target: unknown) => target;
  const param = { setValueAtTime: () => {}, linearRampToValueAtTime: () => {} };
  vi.stubGlobal("AudioContext", Context);
  vi.stubGlobal(
    "GainNode",
    class {
      gain = param;
      connect = connect;
    },
  );
  vi.stubGlobal(
    "OscillatorNode",
    class {
      connect = connect;
      stop = () => {};
      constructor(
        _: unknown,
        private readonly options: { frequency: number },
      ) {}
      start(at: number) {
        tones.push({ hertz: this.options.frequency, at: Math.round((at - 10) * 100) / 100 });
      }
    },
  );
  vi.stubGlobal("fetch", async () => new Response(null, { status: 404 }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  tones.length = 0;
});

test("without its sound file it rings by itself, once, until it is stopped", async () => {
  const ringtone = new Ringtone(() => true);
  ringtone.start();
  ringtone.start();
  await vi.advanceTimersByTimeAsync(3000);
  const pattern = [
    { hertz: 660, at: 0.05 },
    { hertz: 550, at: 0.5 },
    { hertz: 660, at: 0.95 },
    { hertz: 550, at: 1.4 },
  ];
  expect([tones, open]).toEqual([[...pattern, ...pattern], 1]);
  ringtone.stop();
  await vi.advanceTimersByTimeAsync(9000);
  expect([tones.length, open, vi.getTimerCount()]).toEqual([8, 0, 0]);
});

test("it stays silent when the user wants it so, and when it is stopped before it could begin", async () => {
  new Ringtone(() => false).start();
  const ringtone = new Ringtone(() => true);
  ringtone.start();
  ringtone.stop();
  await vi.advanceTimersByTimeAsync(9000);
  expect([tones, open]).toEqual([[], 0]);
});
