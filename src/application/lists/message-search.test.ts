/*
 * Follows a search from the typed string to the list of results. Queries are first parsed alone,
 * then matched against one message, then run through an engine whose answers are given in advance.
 * Expected days are built in the machine's local zone, as the parser builds them, so the cases
 * hold in whatever zone they run.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation, makeUser } from "../../testing/records";
import { matchesSearchQuery, parseSearchQuery, searchMessages } from "./message-search";

/**
 * Takes the month as people write it, from 1, where Date counts from 0.
 */
const midnight = (year: number, month: number, day: number) => new Date(year, month - 1, day).getTime();
/**
 * Lies under each expectation, so `toEqual` also proves that no other filter was set.
 */
const none = { text: "", from: null, has: [], before: null, after: null };

// "https:" and "10:" look like filters to the pattern too, but `takeFilter` doesn't know the words
// and leaves them in the text. 30 February would roll over to 1 March, which the check of month
// and day notices, so that token stays as well.
test.each([
  ["from:@Ann has:link report", { from: "ann", has: ["link"], text: "report" }],
  ['from:"Ann Lee"  the   plan', { from: "ann lee", text: "the plan" }],
  ["has:image HAS:Image has:audio", { has: ["image"], text: "has:audio" }],
  [
    "before:2024-03-01 after:2024-02-28",
    { before: midnight(2024, 3, 1), after: midnight(2024, 2, 28) + 864e5 },
  ],
  ["after:2024-02-30", { text: "after:2024-02-30" }],
  ["see https://x.test at 10:30", { text: "see https://x.test at 10:30" }],
  ["from:@", { text: "from:@" }],
])("%j is read with its filters", (typed, expected) => {
  expect(parseSearchQuery(typed)).toEqual({ ...none, ...expected });
});

// The message was sent on 4 May. `after:2024-05-04` starts at the midnight that begins 5 May and
// leaves it out, while `before:2024-05-05` ends at that same instant and lets it in. "lee" is
// found in the username alone.
test.each([
  ["from:me", false],
  ["from:ann", true],
  ["from:lee", true],
  ["from:ben", false],
  ["has:link LUNCH", true],
  ["LU\u0308NCH", true],
  ["has:file", false],
  ["before:2024-05-05", true],
  ["after:2024-05-04", false],
])("%j finds the message: %s", (typed, expected) => {
  const message = makeMessage("m", midnight(2024, 5, 4) + 1000, { text: "Lunch: http://x.test" });
  const sender = { displayName: "Ann", username: "a.lee" };
  expect(matchesSearchQuery(message, parseSearchQuery(typed), sender)).toBe(expected);
});

// On 25 October 2026 Berlin sets its clocks back, so that day has 25 hours. Adding 24 hours to its
// midnight would end at 23:00 of the same day.
test("the day after begins at its midnight, also where the clocks change in between", () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  // Runs even when an expectation fails, so the zone doesn't leak into other tests.
  onTestFinished(() => void vi.unstubAllEnvs());
  const { after } = parseSearchQuery("after:2026-10-25");
  expect([after, after && after - midnight(2026, 10, 25)]).toEqual([midnight(2026, 10, 26), 25 * 36e5]);
});

// The state starts without Anna. `from:anna` can match only because her record is fetched after
// the messages have come in and before `searchMessages` reads the users.
test("messages are found by the name of somebody whom this device hasn't met", async () => {
  const said = {
    id: "m",
    conversationId: "c",
    senderUserId: "anna",
    senderDeviceId: "phone",
    cls: "message",
  };
  const kept = { payload: { type: "text", text: "The report" }, sentAt: 5, serverTs: 5, mentionAll: false };
  const anna = { ...makeUser("anna", { displayName: "Anna" }), identityKey: "key", fingerprint: "1" };
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("c", { type: "CHANNEL" })) },
    answers: {
      "GET /v2/messages/search": { messages: [{ ...said, ...kept }] },
      "GET /v1/users/anna": { user: anna },
    },
  });
  expect(await searchMessages(engine, "from:anna report")).toMatchObject({
    messages: [{ id: "m" }],
    limits: null,
  });
});

test("a search that couldn't look everywhere says where it has looked", async () => {
  const said = {
    conversationId: "c",
    senderUserId: "me",
    senderDeviceId: "",
    cls: "message",
    mentionAll: false,
  };
  // Exactly as many as the service gives at most: with 99 the answer would count as complete, and
  // no filter would bring up the note.
  const messages = Array.from({ length: 100 }, (_, at) => {
    return {
      ...said,
      id: `m${at}`,
      payload: { type: "text", text: "The plan" },
      sentAt: 9e11,
      serverTs: 9e11 + at,
    };
  });
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("c")) },
    answers: { "GET /v2/messages/search": { messages } },
  });
  const limits = async (typed: string) => (await searchMessages(engine, typed)).limits;
  expect(await limits("plan")).toBeNull();
  // The messages date from 1998, so none matches. The note depends on the full answer and the
  // filter, not on what was found.
  expect(await limits("plan before:1990-01-01")).toMatch(/^Only the newest 100 messages with “plan”/);
  // Without words the service isn't asked at all.
  expect(await limits("has:file")).toMatch(/^Only messages that have reached this device/);
  delete engine.answers["GET /v2/messages/search"];
  expect(await limits("plan")).toMatch(/^The server couldn't be asked/);
});
