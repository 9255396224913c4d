import { afterEach, expect, test } from "vitest";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { makeEngine } from "../../../testing/engine";
import { makeMessage } from "../../../testing/local-message";
import { byId, makeConversation } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { resetPreferences, updatePreferences } from "../../preferences/prefs";
import { ingest } from "../messages/receive";
import { openConversation } from "../messages/windows";
import { updateSummary } from "./conversation-summaries";
import { markRead, setReadingLatest } from "./reading";

afterEach(resetPreferences);

async function readOneMessage(given: Partial<Conversation>, features: string[]) {
  const posted: unknown[] = [];
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("c", given)), server: { features } as never },
    answers: {
      "POST /v2/messages": ({ body }: { body: unknown }) => {
        const { payload, audience } = body as { payload: unknown; audience?: string };
        posted.push({ payload, audience });
        return { messageId: "x", serverTs: 9 };
      },
    },
  });
  const message = {
    id: "m",
    conversationId: "c",
    senderUserId: "anna",
    senderDeviceId: "phone",
    cls: "message",
    payload: { type: "text", text: "Hello" },
    sentAt: 5,
    serverTs: 5,
    mentionAll: false,
    importedBy: null,
  } as const;
  await ingest(engine, message, { history: true });
  await markRead(engine, "c");
  await markRead(engine, "c");
  await expect.poll(() => engine.store.outbox()).toEqual([]);
  return posted;
}

test.each<[string, Partial<Conversation>, boolean, "self"?]>([
  ["a direct conversation", {}, true],
  ["a group of twenty", { type: "GROUP", memberCount: 20 }, true],
  ["a group of more", { type: "GROUP", memberCount: 21 }, true, "self"],
  ["a channel", { type: "CHANNEL" }, true, "self"],
  ["a place to read only", { canPost: false }, true, "self"],
  ["a conversation of someone who doesn't tell", {}, false, "self"],
])("in %s the right people hear once how far the user has read", async (_, given, isTold, audience) => {
  updatePreferences({ readReceipts: isTold });
  const posted = await readOneMessage(given, ["self-controls"]);
  expect(posted).toEqual([{ payload: { type: "read", upTo: 5 }, audience }]);
});

test.each([
  { given: "has all that is new", unread: 2, left: 0, marks: [5] },
  { given: "knows only how many there are", unread: 3, left: 3, marks: [] },
])(
  "what is read without the service counts as read where the device $given",
  async ({ unread, left, marks }) => {
    const away = new ApiError(0, "network", "Can't reach the server.");
    const conversations = byId(makeConversation("c"));
    const engine = await makeEngine({ state: { conversations }, answers: { "POST /v2/messages": away } });
    for (const at of [4, 5])
      await engine.store.putMessage(makeMessage(`m${at}`, at, { conversationId: "c" }));
    await updateSummary(engine, "c", () => ({ unread, readUpTo: 3 }));
    await openConversation(engine, "c");
    setReadingLatest(engine, "c", true);
    await new Promise((resolve) => setTimeout(resolve, 600));
    const told = (await engine.store.outbox()).map(({ payloadJson }) => JSON.parse(payloadJson).upTo);
    expect([engine.state.get().local.c?.unread, told]).toEqual([left, marks]);
  },
);

test("a service that can't keep a mark among the user's devices gets none that isn't for everybody", async () => {
  expect(await readOneMessage({ type: "CHANNEL" }, [])).toEqual([]);
});
