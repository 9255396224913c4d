import { expect, test } from "vitest";
import { RECEIVING } from "../../application/engine/messages/receive";
import { makeEngine } from "../../testing/engine";
import { makeMessage } from "../../testing/local-message";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { forwardedContent, forwardMessage } from "./forward-message";

const state = {
  conversations: byId(
    makeConversation("garden", { type: "CHANNEL", orgId: "club", canPost: true }),
    makeConversation("anna", { canPost: true }),
    makeConversation("closed", { canPost: false }),
  ),
  orgs: [makeOrg("club", { name: "Windowsill Club" })],
};

test("a forwarded poll starts anew, and nobody speaks under a webhook's name", async () => {
  const engine = await makeEngine({ state });
  const poll = { question: "Which?", options: ["A", "B"], multiple: false };
  const rich = {
    poll,
    votes: { ada: ["0"] },
    pollClosed: true,
    webhook: { id: "w", name: "Bot", avatarRev: null },
  };
  const message = makeMessage("m", 5, { conversationId: "garden", rich: rich as never });
  expect(forwardedContent(message, engine.state.get())).toMatchObject({
    poll,
    origin: { place: "Windowsill Club", conversationId: "garden", messageId: "m" },
  });
  expect(Object.keys(forwardedContent(message, engine.state.get()) ?? {})).toEqual(["poll", "origin"]);
  const ended = makeMessage("e", 100, { rich: { poll: { ...poll, endsAt: 160 } } as never });
  expect(forwardedContent(ended, engine.state.get(), 1000)?.poll?.endsAt).toBe(1060);
  const direct = makeMessage("d", 5, {
    conversationId: "anna",
    rich: { origin: { place: "Elsewhere" } } as never,
  });
  expect(forwardedContent(direct, engine.state.get())).toBeUndefined();
});

test("a place that refuses doesn't keep the others from getting it", async () => {
  const engine = await makeEngine({ state, areas: [RECEIVING] });
  const message = makeMessage("m", 5, { conversationId: "garden", text: "Look" });
  const sent = await forwardMessage(engine, message, ["closed", "anna", "anna"], " see below ");
  expect(sent.map(({ conversationId }) => conversationId)).toEqual(["anna"]);
  const texts = await engine.store.findMessages(({ conversationId }) => conversationId === "anna");
  expect(texts.map(({ text }) => text).sort()).toEqual(["Look", "see below"]);
  await expect(forwardMessage(engine, message, "closed")).rejects.toThrow();
});
