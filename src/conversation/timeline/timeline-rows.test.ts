/*
 * Checks which rows a plan makes of a list of messages, and which records it keeps from one call
 * to the next. The helpers build a whole content from a few messages, with defaults that each test
 * overrides where it matters. The first tests ask a fresh plan for one result: where runs, days,
 * unread messages and threads begin. The last two put several contents through the same plan, once
 * to compare its rows with a fresh plan's, and once to compare the records by identity.
 */
import { expect, test } from "vitest";
import type { LocalMessage } from "../../application/messages/local-message";
import { makeMessage } from "../../testing/local-message";
import type { Speaker } from "./speakers";
import { createRowPlan, GROUP_GAP_MS, NO_MARKS, type TimelineContent } from "./timeline-rows";

/**
 * Noon in local time, as days are cut by the local calendar too; the few minutes that most tests
 * add never reach midnight.
 */
const NOON = new Date(2026, 4, 12, 12).getTime();

/**
 * The username is in upper case so that a test can see mention names being lowered. Each call
 * gives a new record, equal but not identical.
 */
function speaker(id: string): Speaker {
  const look = {
    roleColor: null,
    roleColor2: null,
    avatarMedia: null,
    profileStyle: null,
    tag: null,
    bot: false,
  };
  return { id, name: id, username: id.toUpperCase(), colorIndex: 0, photoRev: null, ...look };
}

const speakers = new Map(["anna", "bob", "me"].map((id) => [id, speaker(id)]));

function content(messages: readonly LocalMessage[], given: Partial<TimelineContent> = {}): TimelineContent {
  return {
    messages,
    threadRoot: null,
    speakers,
    unreadAfter: null,
    serverThreadCounts: new Map(),
    marks: NO_MARKS,
    waiting: {},
    timeFormat: "auto",
    ...given,
  };
}

/**
 * Makes a new plan for each call, so nothing remembered from another call can play a part.
 */
const rowsOf = (...given: Parameters<typeof content>) => createRowPlan()(content(...given));
const webhook = (name: string) => ({ rich: { webhook: { id: "w", name, avatarRev: null } } });

test.each<[string, boolean, Partial<LocalMessage>, Partial<LocalMessage>]>([
  ["goes on within five minutes", false, {}, { sortTs: NOON + GROUP_GAP_MS }],
  ["begins after them", true, {}, { sortTs: NOON + GROUP_GAP_MS + 1 }],
  ["begins with another person", true, {}, { senderUserId: "bob" }],
  ["begins after a call", true, { kind: "call" }, {}],
  ["begins with what can't be read", true, {}, { kind: "undecryptable" }],
  ["begins with another program", true, webhook("Rain"), webhook("Sun")],
  ["goes on with the same program", false, webhook("Rain"), webhook("Rain")],
])("a run %s", (_what, begins, one, other) => {
  // The second message comes a second later unless the case gives its own time. Exactly 300,000 ms
  // still goes on, one more begins a new run.
  const rows = rowsOf([makeMessage("1", NOON, one), makeMessage("2", NOON + 1000, other)]);
  expect(rows.map(({ first }) => first)).toEqual([true, begins]);
});

test("each day and the first unread message of others have a line", () => {
  // Message 2 lies exactly at the limit of what was read and counts as read; 3 is the user's own
  // and is passed over; so the line stands at 4.
  const midnight = new Date(2026, 4, 13).getTime();
  const rows = rowsOf(
    [
      makeMessage("1", NOON),
      makeMessage("2", midnight - 1),
      makeMessage("3", midnight, { outgoing: true }),
      makeMessage("4", midnight + 1),
      makeMessage("5", midnight + 2),
    ],
    { unreadAfter: midnight - 1 },
  );
  const marked = (line: "startsDay" | "startsUnread" | "first") =>
    rows.filter((row) => row[line]).map(({ message }) => message.id);
  expect(marked("startsDay")).toEqual(["1", "3"]);
  expect(marked("startsUnread")).toEqual(["4"]);
  // Message 2 begins a run because twelve hours have passed, and 3 because the day is new. The
  // unread line at 4 begins none.
  expect(marked("first")).toEqual(["1", "2", "3"]);
});

test("a thread has a place of its own, and its first message counts the replies", () => {
  const reply = (id: string, given: Partial<LocalMessage> = {}) =>
    makeMessage(id, NOON + Number(id), { threadRootId: "1", ...given });
  const messages = [
    makeMessage("1", NOON),
    reply("2"),
    reply("3", { deleted: true }),
    makeMessage("4", NOON + 4, { replyToId: "2" }),
  ];
  // Only reply 2 counts, as 3 is deleted. Neither has a row here, yet message 4 can still quote 2.
  const [root, last] = rowsOf(messages);
  expect([root?.threadCount, last?.threadCount, last?.quoted?.id]).toEqual([1, 0, "2"]);
  // The service's count goes before the one made from the loaded messages.
  expect(rowsOf(messages, { serverThreadCounts: new Map([["1", 7]]) })[0]?.threadCount).toBe(7);

  const thread = rowsOf(messages, { threadRoot: "1" });
  // The reply right after the thread's first message begins a run, even from the same person
  // moments later. A deleted reply keeps its row.
  expect(thread.map(({ message, first }) => [message.id, first])).toEqual([
    ["1", true],
    ["2", true],
    ["3", false],
  ]);
});

test("rows made one change after another are those that are made at once", () => {
  // Messages an hour apart, where 3, 7 and 11 answer 1, 5 and 9. Of several changes to one place,
  // the last counts.
  const list = (...changes: [number, Partial<LocalMessage>][]) =>
    Array.from({ length: 12 }, (_, at) =>
      makeMessage(`${at}`, NOON + at * 3_600_000, { replyToId: at % 4 === 3 ? `${at - 2}` : null }),
    ).map((message, at) => ({ ...message, ...changes.findLast(([place]) => place === at)?.[1] }));
  // The steps touch what reaches across rows: added messages, a deleted one that is quoted, one
  // that moves into a thread and so changes another's count, and a list cut at its beginning.
  const steps = [
    list().slice(0, 9),
    list(),
    list([11, { status: "READ" }]),
    list([9, { deleted: true }]),
    list([5, { threadRootId: "2" }]),
    list([5, { threadRootId: "2", deleted: true }], [7, { outgoing: true }]),
    list().slice(2),
  ];
  const plan = createRowPlan();
  for (const messages of steps) {
    // The unread line belongs at message 9, the first after eight hours. The first step ends
    // before it, and where 9 is deleted the line moves on to 10.
    const given = { unreadAfter: NOON + 8 * 3_600_000 };
    expect(plan(content(messages, given))).toEqual(rowsOf(messages, given));
  }
});

test("only rows that look different are new records", () => {
  const messages = [
    makeMessage("1", NOON, { mentions: ["me", "bob"] }),
    makeMessage("2", NOON + 1, { replyToId: "1" }),
    makeMessage("3", NOON + 2, { senderUserId: "bob" }),
    makeMessage("4", NOON + 3),
  ];
  expect(rowsOf(messages)[0]?.mentionNames).toEqual(new Set(["me", "bob"]));
  // Draws twice with one plan and gives the ids of rows that weren't in the first result.
  // `includes` compares by identity, so an equal copy counts as changed.
  const changedBy = (given: Partial<TimelineContent>, list = messages) => {
    const plan = createRowPlan();
    const before = plan(content(messages));
    const now = plan(content(list, given));
    return now.filter((row) => !before.includes(row)).map(({ message }) => message.id);
  };
  expect(changedBy({})).toEqual([]);
  expect(changedBy({ speakers: new Map(speakers) })).toEqual([]);
  // An equal copy of Bob's record redraws only the row he speaks in. Message 1 mentions him, but
  // the same names give the same set.
  expect(changedBy({ speakers: new Map(speakers).set("bob", speaker("bob")) })).toEqual(["3"]);
  expect(changedBy({ marks: { ...NO_MARKS, highlighted: "4" } })).toEqual(["4"]);
  expect(changedBy({}, [...messages, makeMessage("5", NOON + 4)])).toEqual(["5"]);
  // Message 1 changes too: with an earlier one before it on that day, it no longer begins the day
  // or the run.
  expect(changedBy({}, [makeMessage("0", NOON - 1), ...messages])).toEqual(["0", "1"]);
});
