/*
 * Checks how a call's record changes as people enter, leave and hang up, with no service or clock
 * behind it. Each step takes a record and returns the next, so a test is a list of steps run in
 * order from the same starting call. The tests look at the time each person was there, at the
 * order of participants, and at when a call counts as over.
 */
import { expect, it } from "vitest";
import { ended, entered, isOver, left, newCall } from "./course";
import type { CallRecord } from "./records";

const at = (second: number) => second * 1000;

/**
 * Shared by all tests, so steps must return new records and leave this one as it is. It rings ben
 * and cat, and starts at 0 so that seconds can be read as they stand.
 */
const call: CallRecord = newCall({
  id: "c",
  conversationId: "g",
  conversationType: "GROUP",
  voiceRoom: false,
  createdBy: "ada",
  createdOn: "ada1",
  video: false,
  createdAt: 0,
  ringing: ["ben", "cat"],
  onlyFor: null,
});

type Step = (call: CallRecord) => CallRecord;
/**
 * The device's id is made of the person's and a number: "ada" and 2 give "ada2". The same number
 * again stands for a connection taken up again, another one for a change of devices.
 */
const comes = (userId: string, device: number, second: number): Step => {
  return (before) => entered(before, userId, `${userId}${device}`, at(second));
};
const goes =
  (deviceId: string, second: number): Step =>
  (before) =>
    left(before, deviceId, at(second));
const ends =
  (second: number): Step =>
  (before) =>
    ended(before, "hangup", at(second));

// Expected seconds add up all stays: ben is there from 10 to 15 and from 20 to 30, which makes 15.
// Whoever never came, such as cat, must not be listed at all.
it.each<[string, Step[], { answeredAt: number | null; seconds: Record<string, number> }]>([
  ["nobody answers", [comes("ada", 1, 0), ends(30)], { answeredAt: null, seconds: { ada: 30 } }],
  [
    "somebody answers and stays to the end",
    [comes("ada", 1, 0), comes("ben", 1, 10), ends(30)],
    { answeredAt: at(10), seconds: { ada: 30, ben: 20 } },
  ],
  [
    "somebody goes and comes back",
    [comes("ada", 1, 0), comes("ben", 1, 10), goes("ben1", 15), comes("ben", 1, 20), ends(30)],
    { answeredAt: at(10), seconds: { ada: 30, ben: 15 } },
  ],
  [
    "a connection that is taken up again is one stay",
    [comes("ada", 1, 0), comes("ada", 1, 10), ends(30)],
    { answeredAt: null, seconds: { ada: 30 } },
  ],
  [
    "the caller changes devices, which is no answer",
    [comes("ada", 1, 0), comes("ada", 2, 10), ends(30)],
    { answeredAt: null, seconds: { ada: 30 } },
  ],
])("counts how long people were there: %s", (_, steps, { answeredAt, seconds }) => {
  const over = steps.reduce((before, step) => step(before), call);
  expect(over.answeredAt).toBe(answeredAt);
  // A person listed twice would keep only the last entry here, so ben's two stays as separate
  // entries would give 10 and fail.
  expect(Object.fromEntries(over.attended.map((stay) => [stay.userId, stay.seconds]))).toEqual(seconds);
  expect(over).toMatchObject({ state: "ENDED", participants: [], ringing: [] });
});

it("keeps everybody's place while they change devices or take up a lost connection", () => {
  const steps = [
    comes("ada", 1, 0),
    comes("ben", 1, 1),
    comes("cat", 1, 2),
    comes("ada", 2, 3),
    comes("ben", 1, 4),
  ];
  const { participants } = steps.reduce((before, step) => step(before), call);
  // Had ada's new device been added at the end, ada2 would come after cat1.
  expect(participants.map(({ deviceId }) => deviceId)).toEqual(["ada2", "ben1", "cat1"]);
});

it("ends between two with the first who goes, and in a group with the last", () => {
  const answered = [comes("ada", 1, 0), comes("ben", 1, 1)].reduce((before, step) => step(before), call);
  // Only ben is left. The same record is then judged as a DM and as a group, so the type alone
  // makes the difference.
  const alone = left(answered, "ada1", at(2));
  expect(isOver({ ...alone, conversationType: "DM" })).toBe(true);
  expect(isOver(alone)).toBe(false);
  expect(isOver(left(alone, "ben1", at(3)))).toBe(true);
  // One person alone isn't enough to end a call between two: here the caller is still waiting for
  // an answer.
  expect(isOver({ ...comes("ada", 1, 0)(call), conversationType: "DM" })).toBe(false);
});
