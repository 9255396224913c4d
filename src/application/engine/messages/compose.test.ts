import { expect, test } from "vitest";
import { makeEngine } from "../../../testing/engine";
import { byId, makeConversation, makeUser } from "../../../testing/records";
import { sendText } from "./compose";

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
