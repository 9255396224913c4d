import { expect, test } from "vitest";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation } from "../../testing/records";
import { syncRecentCalls } from "./call-log";

test("calls that came while the app was closed are found again, those of rooms are no news", async () => {
  const call = {
    id: "c1",
    createdBy: "anna",
    video: true,
    state: "ENDED",
    createdAt: 5,
    endReason: "missed",
  };
  const engine = await makeEngine({
    state: { conversations: byId(makeConversation("dm"), makeConversation("room", { type: "CHANNEL" })) },
    answers: {
      "GET /v1/conversations/dm/calls": { calls: [{ ...call, conversationId: "dm", endedAt: 6 }] },
    },
  });
  await syncRecentCalls(engine);
  const { callLog, local } = engine.state.get();
  expect(callLog).toMatchObject([{ callId: "c1", outcome: "missed", startedBy: "anna", at: 5 }]);
  expect(local.dm).toMatchObject({ unread: 0, lastPreview: expect.stringContaining("Missed video call") });
  expect(engine.requests.map(({ route }) => route.split("?")[0])).toEqual(["GET /v1/conversations/dm/calls"]);
});
