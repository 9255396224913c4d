import { expect, it } from "vitest";
import type { CallState } from "../../call-state";
import { makeCallState } from "../testing/call";
import { callNotices } from "./call-notices";

it("tells what has happened before what can be mended, and nothing of a call that has ended", () => {
  const call = makeCallState({
    notice: "Ben stopped sharing their screen",
    error: "Your screen couldn't be shared.",
    audioBlocked: true,
    peerReconnecting: true,
    devices: { microphone: "busy", camera: "missing" },
    path: "tcp · direct",
    shareStats: {
      quality: "sharp",
      captured: { width: 1280, height: 720, frameRate: 30 },
      sent: null,
      level: 0,
      limitation: "none",
    },
  });
  expect(callNotices(call).map(({ text, answer }) => [text, answer?.label])).toEqual([
    ["Ben stopped sharing their screen", "Dismiss"],
    ["Your screen couldn't be shared.", "Dismiss"],
    ["The call's sound is paused.", "Turn on sound"],
    ["Anna's connection dropped. Waiting for them to reconnect…", undefined],
    [expect.stringContaining("microphone is in use"), "Try again"],
    [expect.stringContaining("No camera"), "Try again"],
    ["Connected over TCP: this network may block UDP, so the call can lag.", undefined],
    ["Sharp asks for 1920×1080 at 30 fps: your computer captures 1280×720.", undefined],
  ]);
  expect(callNotices({ ...call, phase: "ended" })).toEqual([]);
  expect(callNotices(makeCallState({ path: "udp · direct" }))).toEqual([]);
});

it("leads to where a refused device is allowed again, also when the call couldn't begin", () => {
  const call = makeCallState({ devices: { microphone: "denied", camera: "denied" } });
  const labels = (given: Partial<CallState>) =>
    callNotices({ ...call, ...given }).map(({ answer }) => answer?.label);
  expect(labels({})).toEqual(["Desktop settings"]);
  expect(callNotices(call)[0]?.text).toContain("microphone and camera");
  expect(labels({ phase: "ended", endReason: "error" })).toEqual(["Desktop settings"]);
  expect(labels({ phase: "ended", endReason: "hangup" })).toEqual([]);
});
