/*
 * Has the service refuse what is posted, and checks what the user learns of it: the notices, and
 * the conversations listed in `notSent`. `refused` builds the engine and hands back a `send` that
 * settles the outbox first, so the refusal has gone all the way through before a test reads the
 * state. Where the user looks is set on the object that `readingPlace` returns, which decides what
 * is told.
 */
import { expect, test } from "vitest";
import { makeEngine, type TestEngineOptions } from "../../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { readingPlace } from "../reading/reading-place";
import { retryMessage, sendText } from "./compose";
import { tellNotChanged } from "./not-sent";
import { OUTBOX, outboxSettled } from "./outbox";
import { deleteForEveryone } from "./own-changes";
import { WAITING } from "./waiting";

const REFUSED = new ApiError(403, "forbidden", "Not here.");

async function refused(options: TestEngineOptions = {}, threadRoot?: string) {
  // `options` is spread last and replaces whole entries: a test that gives its own `answers` or
  // `state` loses the ones here.
  const engine = await makeEngine({
    areas: [WAITING, OUTBOX],
    state: {
      conversations: byId(makeConversation("c1", { type: "CHANNEL", orgId: "o", name: "plans" })),
      orgs: [makeOrg("o", { name: "Club" })],
    },
    answers: { "POST /v2/messages": REFUSED },
    ...options,
  });
  const notices = () => engine.state.get().notices.map(({ text }) => text);
  const send = async () => {
    const id = await sendText(engine, "c1", "Hello", { threadRoot });
    await outboxSettled(engine);
    return id;
  };
  return { engine, notices, send };
}

test("whoever is elsewhere hears once for each conversation that a message wasn't sent", async () => {
  const { engine, notices, send } = await refused();
  await send();
  const last = await send();
  expect(notices()).toEqual([expect.stringMatching(/^Your message to #plans · Club wasn't sent\. /)]);
  expect(engine.state.get().notices[0]?.unsent).toMatchObject({ conversationId: "c1", messageId: last });
  expect(engine.state.get().notSent).toEqual(["c1"]);
});

// A message outside any thread has a null `threadRootId`, so the open conversation is enough to
// have it in sight. A reply needs its thread open: in the second row "t" is compared with null,
// and the notice comes.
test.each([
  { open: "its conversation", place: { threadRoot: null }, threadRoot: undefined, told: 0 },
  { open: "its conversation without the thread", place: { threadRoot: null }, threadRoot: "t", told: 1 },
  { open: "its thread", place: { threadRoot: "t" }, threadRoot: "t", told: 0 },
])("whoever looks at $open hears of it $told times", async ({ place, threadRoot, told }) => {
  const { engine, notices, send } = await refused({}, threadRoot);
  Object.assign(readingPlace(engine), { conversationId: "c1", ...place });
  await send();
  expect(notices()).toHaveLength(told);
  // The sign doesn't depend on where the user looks: `giveUp` calls `showFailed` before
  // `tellNotSent` asks whether the place is in sight.
  expect(engine.state.get().notSent).toEqual(["c1"]);
});

test.each(["sent again", "discarded"])("the sign and the notice go once it was %s", async (way) => {
  const { engine, notices, send } = await refused();
  const id = await send();
  engine.answers["POST /v2/messages"] = { messageId: id, serverTs: Date.now() };
  const message = await engine.store.message(id);
  if (way === "sent again") await retryMessage(engine, id);
  else if (message) await deleteForEveryone(engine, message);
  await outboxSettled(engine);
  expect([engine.state.get().notSent, notices()]).toEqual([[], []]);
});

test("whoever looks at the message hears of a refused change without the way there, and others keep the way", async () => {
  const { engine, notices, send } = await refused();
  const id = await send();
  const place = { conversationId: "c1", threadRootId: null, messageId: "m" };
  tellNotChanged(engine, place, "Your vote didn't count.");
  // The message that wasn't sent is seen to, which ends the news of it alone.
  const message = await engine.store.message(id);
  if (message) await deleteForEveryone(engine, message);
  // The place has no thread, so this alone brings it in sight. `tellNotChanged` then leaves out
  // both the name and the place to go to.
  readingPlace(engine).conversationId = "c1";
  tellNotChanged(engine, place, "Your vote didn't count.");
  expect(notices()).toEqual(["#plans · Club: Your vote didn't count.", "Your vote didn't count."]);
  expect(engine.state.get().notices.map(({ unsent }) => unsent?.messageId)).toEqual(["m", undefined]);
});

test("the sign is still there after a restart", async () => {
  const before = await refused();
  await before.send();
  before.engine.stop();
  // Only the disk is handed on, so the sign must come from what was stored there.
  const { engine } = await refused({ disk: before.engine.disk });
  expect(engine.state.get().notSent).toEqual(["c1"]);
});
