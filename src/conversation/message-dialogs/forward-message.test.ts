import { expect, test } from "vitest";
import { ApiError } from "../../application/api/api";
import { RECEIVING } from "../../application/engine/messages/receive";
import { encryptAttachmentSingleShot } from "../../media/cipher/attachment-crypto";
import { UploadCancelled } from "../../media/transfers/transfer-rules";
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

test.each([
  { during: "the download", stopAt: "GET", arrived: null },
  { during: "the first upload", stopAt: "POST 1", arrived: null },
  { during: "the second upload", stopAt: "POST 2", arrived: ["anna"] },
])("nothing more goes out once it is called off during $during", async ({ stopAt, arrived }) => {
  const { ciphertext, ...keys } = await encryptAttachmentSingleShot(new Uint8Array(5));
  const ref = { id: "file", name: "a.txt", mime: "text/plain", size: 5, ...keys };
  const calledOff = new AbortController();
  let uploads = 0;
  const answer = <Answer>(step: string, value: Answer) => {
    if (step === stopAt) calledOff.abort();
    return value;
  };
  const engine = await makeEngine({
    state: { ...state, conversations: { ...state.conversations, ...byId(makeConversation("ben")) } },
    areas: [RECEIVING],
    answers: {
      "GET /v1/attachments/file": () => answer("GET", new Response(ciphertext)),
      "POST /v1/attachments": () => {
        uploads += 1;
        return answer(`POST ${uploads}`, { id: `copy-${uploads}`, size: 21, expiresAt: null });
      },
      "POST /v2/messages": new ApiError(0, "network", "Offline"),
    },
  });
  const message = makeMessage("m", 5, { conversationId: "garden", attachments: [ref] });
  const forwarded = forwardMessage(engine, message, ["anna", "ben", "garden"], "Look", calledOff.signal);
  if (arrived === null) await expect(forwarded).rejects.toThrow(UploadCancelled);
  else expect((await forwarded).map(({ conversationId }) => conversationId)).toEqual(arrived);
  const sent = await engine.store.findMessages(() => true);
  expect([...new Set(sent.map(({ conversationId }) => conversationId))]).toEqual(arrived ?? []);
});
