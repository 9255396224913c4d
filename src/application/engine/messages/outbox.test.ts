/*
 * Runs the outbox against scripted answers and a clock that the tests set by hand, and checks what
 * is posted, in which order, and how long the rest waits. Nobody sleeps through a wait: a test
 * moves the clock and calls `waits`, which starts another run and lets it finish before it reads
 * the store. One list of answers serves all conversations, so the order of the posts decides which
 * message meets which failure.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { sendText } from "./compose";
import { enqueueControl } from "./controls";
import { OUTBOX, outboxSettled, slowModeNextAttempt } from "./outbox";
import { ingest } from "./receive";

const HOUR = 60 * 60_000;

// `performance` stays real here. Setting the date is still enough to make a record due, because
// `waitOf` takes the smaller of the two remaining waits.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] }));
afterEach(() => void vi.useRealTimers());

const busy = (retryAfterMs?: number) => new ApiError(503, "busy", "Busy", { retryAfterMs });

/** An account whose posts are answered one by one; those after the last answer are taken. */
async function setUp(...answers: ApiError[]) {
  const posted: { type: string; text?: string; sentAt: number }[] = [];
  const take = ({ body }: { body: unknown }) => {
    const { payload, sentAt, messageId } = body as {
      payload: { type: string; text?: string };
      sentAt: number;
      messageId: string;
    };
    // Noted before the answer is given, so failed attempts count as well.
    posted.push({ ...payload, sentAt });
    const answer = answers.shift();
    if (answer) throw answer;
    return { messageId, serverTs: Date.now() };
  };
  const conversations = byId(
    makeConversation("c1"),
    makeConversation("c2"),
    makeConversation("c3", { type: "CHANNEL", orgId: "o" }),
  );
  const engine = await makeEngine({
    areas: [OUTBOX],
    state: { conversations, orgs: [makeOrg("o")] },
    answers: { "POST /v2/messages": take },
  });
  // Gives the milliseconds left for each stored record, 0 for one that is due. An empty list means
  // that nothing is queued any more, whether it was sent or given up.
  const waits = async () => {
    await outboxSettled(engine);
    return (await engine.store.outbox()).map(({ nextAttemptAt }) => Math.max(0, nextAttemptAt - Date.now()));
  };
  return { engine, posted, waits };
}

test("what the service can't take now is tried after growing waits, and fails in the end", async () => {
  const { engine, waits } = await setUp(busy(), busy(90_000), busy(), busy(), busy(), busy());
  const id = await sendText(engine, "c1", "hello");
  // The second wait is the service's own 90 seconds, as the longer of that and the usual 5. The
  // sixth failure finds no delay left in the list, and a visible message is then given up.
  for (const wait of [2000, 90_000, 15_000, 30_000, 60_000]) {
    expect(await waits()).toEqual([wait]);
    vi.setSystemTime(Date.now() + wait);
  }
  expect(await waits()).toEqual([]);
  expect(await engine.store.message(id)).toMatchObject({ status: "FAILED", errorText: "Busy" });
});

test("of a change that nobody would miss, the service hears in the end", async () => {
  const { engine, posted, waits } = await setUp(...Array.from({ length: 9 }, () => busy()));
  await enqueueControl(engine, "c1", { type: "pin", target: "m", pinned: true });
  // Once the five delays are used up, a change that isn't visible goes on waiting 60 seconds each
  // time, so a step of one minute is enough for every round. Nine failures and the post that is
  // taken make ten.
  for (let attempt = 0; attempt < 9; attempt++) {
    await waits();
    vi.setSystemTime(Date.now() + 60_000);
  }
  expect(await waits()).toEqual([]);
  expect(posted).toHaveLength(10);
});

test.each([
  ["edit", "Some of your edits and deletions haven't been sent yet"],
  ["delete", "Some of your edits and deletions haven't been sent yet"],
  ["reaction", null],
])("nobody signs out on a waiting %s without a word", async (type, refusal) => {
  const { engine } = await setUp(busy());
  await enqueueControl(engine, "c1", { type, target: "m", text: "Better", emoji: "👍" });
  const left = Promise.resolve(OUTBOX.handOver?.(engine)).then(
    () => null,
    (error: Error) => error.message,
  );
  expect(await left).toBe(refusal);
});

test("what must wait holds up only what was written after it in the same place", async () => {
  const { engine, posted, waits } = await setUp(busy());
  const first = await sendText(engine, "c1", "first");
  await waits();
  await sendText(engine, "c1", "second");
  await enqueueControl(engine, "c1", { type: "reaction", target: first, emoji: "👍" });
  await enqueueControl(engine, "c1", { type: "reaction", target: "older", emoji: "👍" });
  await sendText(engine, "c2", "elsewhere");
  await waits();
  const said = () => posted.map(({ type, text }) => text ?? type);
  // The failed message blocks its conversation and its own id. That holds back "second" and the
  // reaction to it, while the reaction to "older" and the message in c2 have lanes of their own. A
  // reaction has no text and appears by its type.
  expect(said()).toEqual(["first", "reaction", "elsewhere"]);
  vi.setSystemTime(Date.now() + 2000);
  await waits();
  expect(said().slice(3)).toEqual(["first", "second", "reaction"]);
});

test("without a network nothing else is tried, and all goes out as soon as the service is back", async () => {
  const { engine, posted, waits } = await setUp(new ApiError(0, "network", "Can't reach the server."));
  await sendText(engine, "c1", "one");
  expect(await waits()).toEqual([5000]);
  // The clock hasn't moved, so only this frame can make the record due: it sets `nextAttemptAt` to
  // 0.
  await engine.receive({ t: "hello" });
  expect(await waits()).toEqual([]);
  expect(posted.map(({ text }) => text)).toEqual(["one", "one"]);
});

test("a session that can't be renewed for the moment costs no message", async () => {
  const { engine, posted, waits } = await setUp(new ApiError(401, "unauthorized", "Sign in again."));
  const id = await sendText(engine, "c1", "hello");
  expect(await waits()).toEqual([5000]);
  expect(await engine.store.message(id)).toMatchObject({ status: "SENDING" });
  await engine.receive({ t: "hello" });
  expect(await waits()).toEqual([]);
  expect(posted).toHaveLength(2);
});

test.each<[string, ApiError]>([
  ["there is no network", new ApiError(0, "network", "Can't reach the server.")],
  ["the session can't be renewed", new ApiError(401, "unauthorized", "Sign in again.")],
  ["the service is busy", busy()],
  ["slow mode tells how long", new ApiError(429, "slowmode", "Slow", { retryAfterMs: 30_000 })],
  ["slow mode tells until when", new ApiError(429, "slowmode", "Slow", { details: { nextPostAt: 9e12 } })],
])("nothing waits for a clock that was a month ahead when %s", async (_, failure) => {
  // With `performance` faked too, advancing the timers moves both clocks, while setting the date
  // moves only one. After the date is put back, `nextAttemptAt` lies a month away, and
  // `waitsUntil` alone still tells the true wait.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date", "performance"] });
  const { engine, posted, waits } = await setUp(failure);
  const now = Date.now();
  vi.setSystemTime(now + 30 * 24 * HOUR);
  await sendText(engine, "c1", "first");
  await waits();
  vi.setSystemTime(now);
  await sendText(engine, "c1", "second");
  await waits();
  // Longer than the longest wait among the rows: a moment far ahead is cut to 60 seconds, and the
  // margin adds 250 ms.
  vi.advanceTimersByTime(61_000);
  expect(await waits()).toEqual([]);
  expect(posted.map(({ text }) => text)).toEqual(["first", "first", "second"]);
  expect(posted[1]?.sentAt).toBeLessThanOrEqual(Date.now());
});

test("what a clock has dated that was a month ahead stands behind nothing that is said later", async () => {
  const offline = new ApiError(0, "network", "Can't reach the server.");
  const { engine, waits } = await setUp(offline, new ApiError(403, "no", "Not now."), busy());
  const now = Date.now();
  vi.setSystemTime(now + 30 * 24 * HOUR);
  await sendText(engine, "c1", "refused");
  await sendText(engine, "c1", "on its way");
  await waits();
  // Both messages are still dated later than this, so the next run dates them anew, one
  // millisecond apart to keep their order. An hour later the answer then comes after them.
  vi.setSystemTime(now + HOUR);
  await engine.receive({ t: "hello" });
  await waits();
  const said = { senderUserId: "anna", senderDeviceId: "phone", mentionAll: false, importedBy: null };
  const message = { ...said, id: "m", conversationId: "c1", cls: "message", sentAt: 1 } as const;
  vi.setSystemTime(now + 2 * HOUR);
  await ingest(engine, { ...message, serverTs: now + 2 * HOUR, payload: { type: "text", text: "answered" } });
  const texts = (await engine.store.latestMessages("c1", 9)).map(({ text }) => text);
  expect(texts).toEqual(["refused", "on its way", "answered"]);
  expect(engine.state.get().local.c1).toMatchObject({ lastPreview: "answered" });
});

test("a message that has waited for a day is sent as if it were new", async () => {
  const { engine, posted, waits } = await setUp(busy());
  await sendText(engine, "c1", "late");
  await waits();
  const written = posted[0]?.sentAt ?? 0;
  vi.setSystemTime(written + 21 * HOUR);
  await waits();
  // 21 hours is past the limit of 20, so the time of this attempt is sent instead of the time of
  // writing.
  expect(posted[1]?.sentAt).toBe(written + 21 * HOUR);
});

// Now is 1000 in each row, and the margin of 250 is always added. Three seconds give 1000 + 3000 +
// 250 = 4250; a moment far ahead is cut to 1000 + 60,000 + 250 = 61,250; one that has passed
// counts as now, 1250.
test.each([
  ["the next moment", { details: { nextPostAt: 11_000 } }, 11_250],
  ["a wait, which no wrong clock can spoil", { details: { nextPostAt: 9e12 }, retryAfterMs: 10_000 }, 11_250],
  ["a moment by a clock that isn't this machine's", { details: { nextPostAt: 9e12 } }, 61_250],
  ["a wait in seconds", { details: { retryAfter: 3 } }, 4250],
  ["a moment that has passed", { details: { nextPostAt: 5 } }, 1250],
  ["nothing", {}, 6250],
])("slow mode tells %s", (_, given, expected) => {
  expect(slowModeNextAttempt(new ApiError(429, "slowmode", "Slow", given), 1000)).toBe(expected);
});

test("a refusal teaches this device what holds in the community", async () => {
  const refusal = { details: { orgId: "o" } };
  const { engine, waits } = await setUp(new ApiError(403, "rules_not_agreed", "Agree first", refusal));
  const id = await sendText(engine, "c3", "hello");
  await waits();
  expect(engine.state.get().orgs[0]?.rulesChannel).toMatchObject({ mustAgree: true, required: true });
  expect(await engine.store.message(id)).toMatchObject({ status: "FAILED", errorText: "Agree first" });
  // The one scripted refusal is used up and another post would be taken, so this rejection comes
  // from what the device has learnt.
  await expect(sendText(engine, "c3", "again")).rejects.toMatchObject({ code: "rules_not_agreed" });
});
