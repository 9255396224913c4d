/*
 * Runs `VoiceRecorder` against a fake microphone, a fake `MediaRecorder` and a fake clock, and
 * checks when the microphone goes off and what `stop` hands back. Tests move the clock by hand,
 * which sets both the measured length and the time limit. The one `track` is shared by all tests,
 * so its calls are cleared before each.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { VoiceRecorder } from "./voice-recorder";
import { LONGEST_RECORDING, voiceMessageFileName } from "./voice-rules";

const track = { stop: vi.fn() };
const microphone = { getTracks: () => [track] };
const getUserMedia = vi.fn();

class FakeRecorder {
  /**
   * Only the webm types are supported, so the choice passes over the mp4 and ogg ones, and the
   * recording comes out as "audio/webm".
   */
  static isTypeSupported = (type: string) => type.startsWith("audio/webm");
  state = "inactive";
  ondataavailable = (_: { data: Blob }) => {};
  onstop = () => {};
  constructor(
    _: unknown,
    readonly options: { mimeType: string },
  ) {}
  get mimeType() {
    return this.options.mimeType;
  }
  start = () => {
    this.state = "recording";
  };
  /**
   * The state changes at once, while the last data and `onstop` follow later, as in a browser. A
   * microtask is used because it runs without the fake clock being moved.
   */
  stop = () => {
    this.state = "inactive";
    queueMicrotask(() => {
      this.ondataavailable({ data: new Blob(["la"]) });
      this.onstop();
    });
  };
}

beforeEach(() => {
  track.stop.mockClear();
  getUserMedia.mockReset().mockResolvedValue(microphone);
  vi.stubGlobal("MediaRecorder", FakeRecorder);
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia } });
  // Also replaces `Date`, from which `elapsedMs` is worked out.
  vi.useFakeTimers();
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

test("the microphone is on while it records, and off as soon as it is told to stop", async () => {
  const recorder = new VoiceRecorder(() => {});
  await recorder.start();
  vi.advanceTimersByTime(2500);
  expect(recorder.elapsedMs).toBe(2500);
  // Not awaited yet: the next line shows that the track is stopped before `stop` waits for the
  // last data.
  const stopping = recorder.stop();
  expect(track.stop).toHaveBeenCalledOnce();
  expect(await stopping).toMatchObject({ mime: "audio/webm", durationMs: 2500, blob: { size: 2 } });
  expect(await recorder.stop()).toBeNull();
});

test("whoever cancels while asked for the microphone isn't recorded when they allow it", async () => {
  let allow = (_: unknown) => {};
  // The executor runs at once, so `allow` is the real resolver before the recorder asks for
  // anything.
  getUserMedia.mockReturnValueOnce(new Promise((resolve) => (allow = resolve)));
  const recorder = new VoiceRecorder(() => {});
  const starting = recorder.start();
  // Changes the recorder's `wish`, so the microphone that is granted below is closed instead of
  // used.
  recorder.cancel();
  allow(microphone);
  await starting;
  expect(track.stop).toHaveBeenCalledOnce();
  expect(recorder.elapsedMs).toBe(0);
  expect(await recorder.stop()).toBeNull();
});

test("a slip of the finger gives nothing, and the longest recording counts as ten minutes", async () => {
  const onLimit = vi.fn();
  const recorder = new VoiceRecorder(onLimit);
  await recorder.start();
  // 800 ms is under the shortest length of 1000, so the recording is dropped although it has data.
  vi.advanceTimersByTime(800);
  expect(await recorder.stop()).toBeNull();
  await recorder.start();
  // The clock reaches 660000 ms. Here `onLimit` doesn't stop the recorder, so it is `stop` that
  // cuts the length to 600000.
  vi.advanceTimersByTime(LONGEST_RECORDING + 60_000);
  expect(onLimit).toHaveBeenCalledOnce();
  expect(await recorder.stop()).toMatchObject({ durationMs: LONGEST_RECORDING });
});

test.each([
  ["NotAllowedError", /isn't allowed to use your microphone/],
  ["NotFoundError", /No microphone was found/],
  ["NotReadableError", /may be in use by another app/],
])("%s is told in words", async (name, text) => {
  getUserMedia.mockRejectedValue(new DOMException("", name));
  await expect(new VoiceRecorder(() => {}).start()).rejects.toThrow(text);
});

test("the name tells when it was recorded", () => {
  // Months count from 0, so 2 is March; the name is in UTC whatever the zone of the computer.
  const now = Date.UTC(2027, 2, 4, 9, 5, 7);
  expect(voiceMessageFileName("audio/mp4;codecs=mp4a.40.2", now)).toBe("voice-20270304-090507.m4a");
});
