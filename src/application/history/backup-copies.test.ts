/*
 * Checks when copies that are in doubt leave the store, and how the service's answer replaces or
 * removes them. The first test takes a message through doubtMessages and back in through ingest,
 * with a change of the user's own still waiting. The second lets several frames ask for the same
 * copy and counts the requests.
 */
import { expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation } from "../../testing/records";
import { ApiError } from "../api/api";
import { enqueueControl } from "../engine/messages/controls";
import { outboxSettled } from "../engine/messages/outbox";
import { ingest } from "../engine/messages/receive";
import { backupCopies, doubtMessages, findMessages } from "./backup-copies";
import { HISTORY } from "./live-history";

test("once somebody was blocked, what only this device has stays, and what the user has changed", async () => {
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("c1")) },
    answers: { "POST /v2/messages": new ApiError(503, "busy", "Busy") },
  });
  const call = { callId: "c", video: false };
  const unsent = { outgoing: true, serverTs: null, status: "FAILED" } as const;
  await engine.store.putMessages([
    makeMessage("old", 1),
    makeMessage("sealed", 2, { sealed: true }),
    makeMessage("call", 3, { kind: "call", call }),
    makeMessage("unsent", 4, unsent),
  ]);
  // The 503 keeps this reaction in the outbox, and from there doubtMessages holds it for the time
  // when its message is back.
  await enqueueControl(engine, "c1", { type: "reaction", target: "old", emoji: "👍", add: true });
  await outboxSettled(engine);
  await doubtMessages(engine);
  // Only "old" is a message that the service keeps and can tell again. The sealed one, the call
  // and the unsent one would be lost if they were forgotten.
  expect(await engine.store.messageIds()).toEqual(["sealed", "call", "unsent"]);

  const said = {
    conversationId: "c1",
    senderUserId: "anna",
    senderDeviceId: "phone",
    sentAt: 1,
    serverTs: 1,
  };
  const payload = { type: "text", text: "New words" };
  const served = {
    ...said,
    id: "old",
    cls: "message",
    payload,
    mentionAll: false,
    importedBy: null,
  } as const;
  await ingest(engine, served, { history: true });
  // The text is the service's, the reaction the user's own, which was held while the message was
  // away.
  const changed = { text: "New words", reactions: { "👍": ["me"] } };
  expect(await findMessages(engine, ({ id }) => id === "old", 9)).toMatchObject([changed]);
});

test("a message that others have changed is asked for once, however fast the service tells of changes", async () => {
  const gone = new ApiError(404, "message_not_found", "Gone");
  const answers = { "GET /v2/conversations/c1/messages": async () => gone };
  const engine = await makeEngine({ areas: [HISTORY], answers });
  backupCopies(engine).put(makeMessage("old", 1));
  const control = { conversationId: "c1", target: "old", senderUserId: "anna", payloadJson: "{}" };
  await engine.store.holdControl({ ...control, id: "r", serverTs: 2, receivedAt: 2 });
  // Each frame gives a reason to ask about the held change, faster than the first request is
  // answered.
  for (let frame = 0; frame < 5; frame++) await engine.receive({ t: "queue", items: [], backlog: true });
  // A 404 is a final answer, so the copy goes, and with it the reason to ask again.
  await vi.waitFor(() => expect(backupCopies(engine).ids()).toEqual([]));
  expect(engine.requests).toHaveLength(1);
});
