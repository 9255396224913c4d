import { expect, test } from "vitest";
import { makeEngine } from "../../../testing/engine";
import { makeConversation } from "../../../testing/records";
import { CONVERSATIONS } from "../conversations";
import { SUMMARIES } from "./summary-sync";

test.each([
  ["GROUP", 1000, true],
  ["CHANNEL", 600_000, true],
  ["CHANNEL", 1000, false],
] as const)(
  "whoever is taken into a %s of %i ms asks what was said there: %s",
  async (type, age, isAsked) => {
    const conversation = makeConversation("new", { type, joined: true, createdAt: Date.now() - age });
    const engine = await makeEngine({
      areas: [CONVERSATIONS, SUMMARIES],
      answers: {
        "GET /v1/conversations/new": { conversation },
        "GET /v2/messages/summary": { conversations: [] },
      },
    });
    await engine.receive({ t: "conv.updated", conversationId: "new" });
    await expect.poll(() => engine.state.get().conversations).toHaveProperty("new");
    await new Promise((resolve) => setTimeout(resolve));
    expect(engine.requests.some(({ route }) => route.endsWith("/summary"))).toBe(isAsked);
  },
);
