import { expect, test } from "vitest";
import type { CallState } from "../call-state";
import { formatCallClock } from "./call-clock";
import { callStatusText } from "./call-texts";
import { makeCallState } from "./testing/call";

test.each([
  [-5, "0:00"],
  [59_999, "0:59"],
  [61_000, "1:01"],
  [3_600_000, "1:00:00"],
])("%i ms is %s", (milliseconds, text) => {
  expect(formatCallClock(milliseconds)).toBe(text);
});

test.each<[Partial<CallState>, string]>([
  [{ phase: "incoming", video: true }, "Incoming video call"],
  [{ phase: "incoming", isGroup: true, subtitle: "Anna is calling" }, "Anna is calling"],
  [{ phase: "outgoing", askingPermission: true }, "Allow your microphone when Vantro asks…"],
  [{ phase: "outgoing", alerted: true }, "Ringing…"],
  [{ phase: "connecting", waitingForKey: true }, "Getting the call's encryption key…"],
  [
    { phase: "connecting", askingPermission: true, cameraOn: true },
    "Allow your microphone and camera when Vantro asks…",
  ],
  [{ connectedAt: 1000, media: "stalled" }, "Reconnecting media…"],
  [{ connectedAt: 1000 }, "0:04"],
  [{}, "Connected"],
  [{ phase: "ended", endReason: "answered elsewhere" }, "Answered on another device"],
  [
    { phase: "ended", endReason: "error", error: "This call no longer exists." },
    "This call no longer exists.",
  ],
  // The screen couldn't be shared some time before.
  [{ phase: "ended", endReason: "hangup", error: "Your screen couldn't be shared." }, "Call ended"],
])("%j shows as %s", (given, text) => {
  expect(callStatusText(makeCallState(given), 5000)).toBe(text);
});
