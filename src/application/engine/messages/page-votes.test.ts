/*
 * Checks that votes arriving with a history page are counted together and give way to newer ones
 * that came live. The poll and one late vote are taken in first, then the page is fetched with
 * older votes, an anonymous one and the closing of the poll.
 */
import { expect, test } from "vitest";
import type { ServerMessage } from "../../../../contract/messages/message-records";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation } from "../../../testing/records";
import { fetchHistory } from "./history";
import { ingest } from "./receive";

const poll = {
  question: "When?",
  options: [
    { id: "o1", text: "Now" },
    { id: "o2", text: "Later" },
  ],
};

/**
 * The id is made from the time, so the poll sent at 1 is "e1", the target of the changes below.
 */
function event(serverTs: number, senderUserId: string, payload: Record<string, unknown>): ServerMessage {
  const cls = "poll" in payload ? "message" : "control";
  const place = { conversationId: "a", senderUserId, senderDeviceId: "phone" };
  const times = { sentAt: serverTs, serverTs };
  return { id: `e${serverTs}`, ...place, cls, payload, ...times, mentionAll: false, importedBy: null };
}

const vote = (at: number, userId: string, ...choices: string[]) =>
  event(at, userId, { type: "vote", target: "e1", choices });

test("the votes of a page are counted in their order, and none that a newer one has overtaken", async () => {
  const changes = [
    vote(2, "anna", "o1"),
    vote(3, "ben", "o1"),
    vote(4, "me", "o1"),
    vote(5, "anna", "o2"),
    event(6, "zoe", { type: "vote", target: "e1", choices: ["o2"], anonymous: true }),
    event(7, "host", { type: "poll_close", target: "e1" }),
  ];
  const messages = [event(1, "host", { type: "text", text: "", poll })];
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("a")) },
    answers: { "GET /v2/conversations/a/messages": { messages, changes, more: false, nextCursor: null } },
  });
  await ingest(engine, messages[0] as ServerMessage);
  // Ben's live vote has time 8, so his vote for "o1" at 3, which the page brings afterwards, must
  // not replace it.
  await ingest(engine, vote(8, "ben", "o2"));
  await fetchHistory(engine, "a", {});
  const { rich } = (await engine.store.message("e1")) ?? {};
  // Anna voted at 2 and at 5, and the later "o2" stands.
  expect(rich).toMatchObject({
    votes: { anna: ["o2"], ben: ["o2"], me: ["o1"], zoe: ["o2"] },
    votePrivacy: { zoe: true },
    pollClosed: true,
  });
});
