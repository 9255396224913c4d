/*
 * Checks the fallback to a microphone alone, the loudness formula and the names of keys, with a
 * stubbed navigator in place of real devices.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { keyCodeName } from "./key-names";
import { audioLevel, openMediaCheckStream } from "./media-check";

const getUserMedia = vi.fn();

beforeEach(() => {
  getUserMedia.mockReset();
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia } });
});

test.each(["NotFoundError", "NotReadableError", "OverconstrainedError"])(
  "after %s the microphone is tried alone",
  async (name) => {
    getUserMedia.mockRejectedValueOnce(new DOMException("", name)).mockResolvedValueOnce("sound");
    expect(await openMediaCheckStream({}, "desk")).toEqual({ stream: "sound", cameraMissing: true });
    expect(getUserMedia.mock.calls).toEqual([
      [{ audio: {}, video: { deviceId: { exact: "desk" } } }],
      [{ audio: {} }],
    ]);
  },
);

test("a refusal isn't asked about twice", async () => {
  // Rejects however often it is called, so only the count below tells one attempt from two.
  getUserMedia.mockRejectedValue(new DOMException("", "NotAllowedError"));
  await expect(openMediaCheckStream({}, "")).rejects.toThrow();
  expect(getUserMedia).toHaveBeenCalledExactlyOnceWith({ audio: {}, video: true });
});

// For 0.25 and -0.25 the mean square is 0.0625, its root 0.25 and the root of that 0.5. For 4 and
// -4 the same steps give 16, 4 and 2, which is capped at 1.
test.each([
  [[], 0],
  [[0, 0], 0],
  [[0.25, -0.25], 0.5],
  [[4, -4], 1],
])("samples of %j are as loud as %d", (samples, level) => {
  expect(audioLevel(new Float32Array(samples))).toBe(level);
});

test.each([
  ["KeyV", "V"],
  ["Digit5", "5"],
  ["Backquote", "`"],
  ["ShiftLeft", "Left Shift"],
  ["Numpad4", "Numpad4"],
  ["F5", "F5"],
])("the key %s is called %s", (code, name) => {
  expect(keyCodeName(code)).toBe(name);
});
