/*
 * Pins down how the record of a call becomes an outcome as the user sees it, and how that outcome
 * reads as a title with a detail line. The same ending reads differently for the caller and the
 * called, and for two people and a group, so the cases vary those along with the reason.
 */
import { expect, test } from "vitest";
import type { CallRecord } from "../../../contract/conversations/call-records";
import { type CallOutcome, callEntryTexts, callOutcomeOf, formatCallDuration } from "./call-outcome";

/**
 * A call that the user started and nobody answered; each case lays its differences over it.
 * Answered at 6,000 and ended at 66,900 it lasted 60.9 seconds, which counts as 60.
 */
const ended: CallRecord = {
  id: "k1",
  conversationId: "c1",
  createdBy: "me",
  video: false,
  state: "ENDED",
  createdAt: 1_000,
  endedAt: 66_900,
  endReason: null,
  conversationType: "DM",
  voiceRoom: false,
  hands: [],
  sharing: [],
};
const fromAnna = { createdBy: "anna" };
const group = { conversationType: "GROUP" };
/**
 * The user came twice. Their own stays add up to 50 seconds, Anna's 90 don't count towards that,
 * and two different people joined, not three.
 */
const both = [
  { userId: "me", seconds: 20 },
  { userId: "anna", seconds: 90 },
  { userId: "me", seconds: 30 },
];

// A hangup is "cancelled" for the one who called and "missed" for the one who was called. Having
// declined on this device outweighs the reason on the record. For a group the list of people
// decides: without one the call merely "ended", with the user alone on it nobody answered, and
// with nobody on it a call of one's own was given up.
test.each<[string, Partial<CallRecord>, boolean, Partial<CallOutcome>]>([
  ["goes on", { state: "ACTIVE" }, false, { outcome: "ongoing" }],
  ["was held", { answeredAt: 6_000 }, false, { outcome: "completed", durationSec: 60 }],
  ["was declined", { endReason: "declined" }, false, { outcome: "declined" }],
  ["met a busy line", { endReason: "busy" }, false, { outcome: "busy" }],
  ["wasn't answered", { endReason: "missed" }, false, { outcome: "no_answer" }],
  ["broke down", { endReason: "lost" }, false, { outcome: "failed" }],
  ["was given up", { endReason: "hangup" }, false, { outcome: "cancelled" }],
  ["was missed", { ...fromAnna, endReason: "hangup" }, false, { outcome: "missed" }],
  ["was declined here", { ...fromAnna, endReason: "missed" }, true, { outcome: "declined" }],
  ["left no list of people", { ...group, answeredAt: 6_000 }, false, { outcome: "ended", group: true }],
  [
    "brought a group together",
    { ...group, answeredAt: 6_000, attended: both },
    false,
    { outcome: "completed", durationSec: 50, joined: 2 },
  ],
  [
    "left the user waiting alone",
    { ...group, attended: both.slice(0, 1) },
    false,
    { outcome: "no_answer", joined: 1 },
  ],
  [
    "was a group's, and declined",
    { ...group, ...fromAnna, attended: both.slice(1, 2) },
    true,
    { outcome: "declined" },
  ],
  [
    "was a group's, and missed",
    { ...group, ...fromAnna, attended: [] },
    false,
    { outcome: "missed", joined: 0 },
  ],
  ["was a group's, and given up", { ...group, attended: [] }, false, { outcome: "cancelled" }],
  [
    "was a group's, and broke down",
    { ...group, endReason: "removed", attended: [] },
    false,
    { outcome: "failed" },
  ],
])("a call that %s", (_, given, declinedHere, outcome) => {
  // Only the fields named in a case are compared, so `durationSec` and `joined` go unchecked where
  // they are left out.
  expect(callOutcomeOf({ ...ended, ...given }, "me", declinedHere)).toMatchObject(outcome);
});

// Null means that no outcome is known, and only the direction can be told. A duration of 0 is
// shown as "0 s", while a missing one is left out. Who started a call is said only of group calls
// that came in.
test.each<[Partial<CallOutcome> | null, boolean, string, string | null]>([
  [null, true, "Outgoing voice call", null],
  [{ outcome: "completed", durationSec: 61 }, false, "Incoming voice call", "1 min 1 s"],
  [
    { outcome: "completed", durationSec: 0, joined: 3, group: true },
    false,
    "Group voice call",
    "0 s · 3 people joined · Started by Anna",
  ],
  [{ outcome: "completed", joined: 1, group: true }, true, "Group voice call", "1 person joined"],
  [{ outcome: "missed" }, false, "Missed voice call", null],
  [{ outcome: "missed", group: true }, false, "Missed group voice call", "Started by Anna"],
  [{ outcome: "declined" }, true, "Voice call declined", null],
  [{ outcome: "declined" }, false, "You declined a voice call", null],
  [{ outcome: "busy" }, true, "Voice call not answered", "They were on another call"],
  [{ outcome: "no_answer" }, true, "Voice call · no answer", null],
  [{ outcome: "no_answer", group: true }, true, "Group voice call · no one joined", null],
  [{ outcome: "cancelled" }, true, "Cancelled voice call", null],
  [{ outcome: "failed", group: true }, false, "Group voice call failed", "The call couldn't be connected"],
  [{ outcome: "ongoing" }, false, "Voice call in progress", null],
  [{ outcome: "ended", group: true }, false, "Group voice call ended", "Started by Anna"],
])("%j, outgoing: %s, reads %s", (info, outgoing, title, detail) => {
  // `info` is spread last, so its values win over the defaults; null has to stay null to reach the
  // first case.
  const outcome = info && ({ startedBy: "anna", group: false, outcome: "ended", ...info } as const);
  const missed = info?.outcome === "missed";
  expect(callEntryTexts(outcome, false, outgoing, "Anna")).toEqual({ title, detail, missed });
});

// Fractions are cut off, not rounded, and a negative length reads as none. Parts that are zero are
// left out, and from an hour on the seconds are dropped: 3661 is 1 h, 1 min and 1 s, but reads "1
// h 1 min".
test.each([
  [-3, "0 s"],
  [59.9, "59 s"],
  [60, "1 min"],
  [3600, "1 h"],
  [3605, "1 h"],
  [3661, "1 h 1 min"],
])("%d seconds read %s", (seconds, text) => {
  expect(formatCallDuration(seconds)).toBe(text);
});
