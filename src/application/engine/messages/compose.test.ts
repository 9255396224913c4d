import { expect, test } from "vitest";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation, makeUser } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { retryMessage, sendText } from "./compose";
import { OUTBOX, outboxSettled } from "./outbox";
import { deleteForEveryone } from "./own-changes";

test("a message whose names have to be looked up isn't overtaken by the next one", async () => {
  const group = makeConversation("c1", { type: "GROUP", memberCount: 30, members: undefined });
  const posted: string[] = [];
  const engine = await makeEngine({
    state: { conversations: byId(group) },
    answers: {
      "GET /v1/conversations/c1/members": async () => {
        await new Promise((resolve) => setTimeout(resolve, 20));
        return { members: [makeUser("anna")] };
      },
      "POST /v2/messages": ({ body }: { body: unknown }) => {
        const { messageId, payload } = body as { messageId: string; payload: { text: string } };
        posted.push(payload.text);
        return { messageId, serverTs: posted.length };
      },
    },
  });
  await Promise.all([sendText(engine, "c1", "@anna look"), sendText(engine, "c1", "thanks")]);
  await expect.poll(() => posted).toEqual(["@anna look", "thanks"]);
});

test("a message that can't go says why at each try, and can be removed where nobody may write any more", async () => {
  const refuse = () => {
    throw new ApiError(400, "invalid_payload", "Nobody can read that.");
  };
  const engine = await makeEngine({
    areas: [OUTBOX],
    state: { conversations: byId(makeConversation("c1")) },
    answers: { "POST /v2/messages": refuse },
  });
  const id = await sendText(engine, "c1", "hello");
  await outboxSettled(engine);
  const message = () => engine.store.message(id);
  expect(await message()).toMatchObject({ status: "FAILED", errorText: "Nobody can read that." });

  const conversations = byId(makeConversation("c1", { canPost: false }));
  engine.state.update((state) => ({ ...state, conversations }));
  await retryMessage(engine, id);
  const failed = await message();
  expect(failed).toMatchObject({ status: "FAILED", errorText: expect.stringContaining("can't post") });
  if (failed) await deleteForEveryone(engine, failed);
  expect(await message()).toBeNull();
  expect(engine.state.get().local.c1?.lastPreview).toBeNull();
});
