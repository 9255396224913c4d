/*
 * Checks the move of messages from a browser's old database to the service, above all when an
 * attempt fails and is repeated. One test has two accounts on a served page, fills the old stores
 * by hand, imports three times and then looks at what a restarted engine shows. The other answers
 * the import route itself and records the ids of each batch, so that the order and the point of
 * resumption can be read off.
 */
import { expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { ApiError } from "../api/api";
import { CONVERSATIONS, openDirectConversation } from "../engine/conversations";
import { WAITING } from "../engine/messages/waiting";
import { openConversation, WINDOWS } from "../engine/messages/windows";
import { SUMMARIES } from "../engine/reading/summary-sync";
import { answerOf, completionOf } from "../storage/database";
import { importLegacyMessages } from "./legacy-import";

const page = servePage();
const AREAS = [WAITING, CONVERSATIONS, WINDOWS, SUMMARIES];

test("an old database goes to the service once, and what was never sent stays the user's", async () => {
  const ada = await liveAccount(page.service, "Ada", AREAS);
  const ben = await liveAccount(page.service, "Ben", AREAS);
  const conversationId = await openDirectConversation(ada.engine, ben.userId);
  // Makes two items for the service: the message itself, and a control with the id `message-1-r0`
  // for the reaction.
  const told = makeMessage("message-1", 1000, {
    conversationId,
    senderUserId: ben.userId,
    reactions: { "👍": [ada.userId] },
  });
  const own = { conversationId, senderUserId: ada.userId, outgoing: true };
  // Outgoing and without a server time, so `isSent` keeps it out of the upload and `keepUnsent`
  // stores it on this device as FAILED.
  const unsent = makeMessage("message-2", 2000, { ...own, serverTs: null, status: "SENDING", text: "Wait" });
  const { legacy } = ada.engine.store;
  const writing = legacy.transaction(["messages", "conversations", "kv"], "readwrite");
  // `readMessage` drops the record that has nothing but an id, and the other two must still get
  // through.
  for (const message of [told, unsent, { id: "broken" }]) writing.objectStore("messages").put(message);
  writing.objectStore("conversations").put({ id: conversationId, draft: "and th" });
  // `emptyOldDatabase` deletes the keys for which the store has no value of its own, and this is
  // one of them.
  writing.objectStore("kv").put({}, "threads.seen");
  await completionOf(writing);

  // The request arrives but its answer is lost. No position has been stored then, so the next call
  // sends the same items again.
  page.service.trouble({ kind: "cut", path: "/v2/messages/import" });
  await expect(importLegacyMessages(ada.engine)).rejects.toThrow();
  // The first attempt had arrived, and its reaction arrives twice.
  expect(await importLegacyMessages(ada.engine)).toBeLessThan(2);
  expect(await importLegacyMessages(ada.engine)).toBe(0);
  const left = legacy.transaction(["messages", "kv"]);
  expect(await answerOf(left.objectStore("messages").count())).toBe(0);
  expect(await answerOf(left.objectStore("kv").getAllKeys())).not.toContain("threads.seen");

  const engine = await ada.restart();
  await openConversation(engine, conversationId);
  await vi.waitFor(() => {
    const shown = engine.state.get().messages[conversationId]?.items ?? [];
    expect(shown.map(({ text, status, reactions }) => ({ text, status, reactions }))).toEqual([
      { text: "Message message-1", status: "RECEIVED", reactions: { "👍": [ada.userId] } },
      { text: "Wait", status: "FAILED", reactions: {} },
    ]);
  });
  expect(engine.state.get().local[conversationId]?.draft).toBe("and th");
});

test("a large import that was broken off goes on where it stopped", async () => {
  const sent: string[][] = [];
  const engine = await makeEngine({
    answers: {
      "POST /v2/messages/import": ({ body }: { body: unknown }) => {
        const ids = (body as { items: { id: string }[] }).items.map(({ id }) => id);
        sent.push(ids);
        // The ids are recorded before this check, so the third batch shows up in `sent` although
        // it is refused.
        return sent.length === 3 ? new ApiError(503, "busy", "Busy") : { added: ids.length, skipped: 0 };
      },
    },
  });
  const { legacy } = engine.store;
  const writing = legacy.transaction("messages", "readwrite");
  // Each of these makes a single item, so 400 of them fill batches of 150, 150 and 100.
  for (let at = 1; at <= 400; at++) writing.objectStore("messages").put(makeMessage(`message-${at}`, at));
  await completionOf(writing);
  await expect(importLegacyMessages(engine)).rejects.toThrow("Busy");
  // The second batch ended with message-101, and its time, 101, was stored. This run takes all
  // times up to and including 101, since another message could share that time, and so sends 101
  // items.
  await importLegacyMessages(engine);
  // The newest went first, and the last one that was sent may come twice.
  expect(sent.map(([first, ...rest]) => [first, rest.at(-1)])).toEqual([
    ["message-400", "message-251"],
    ["message-250", "message-101"],
    ["message-100", "message-1"],
    ["message-101", "message-1"],
  ]);
});
