/*
 * Checks that loading the calls in progress fills in what the lists lack without undoing newer
 * news. Each test builds an engine around one voice room, runs loadGoingCalls against a mocked
 * answer, then reads the list's summary or the requests that were sent. Frames pushed in through
 * `tell` run through CALLS, which notes the call's id, and that note makes an answer already under
 * way count as older.
 */
import * as v from "valibot";
import { expect, test, vi } from "vitest";
import { CallRecord } from "../../contract/conversations/call-records";
import { CALL_LOG } from "../application/engine/call-log";
import { summarizeConversationCall } from "../application/lists/conversation-lists";
import { makeEngine } from "../testing/engine";
import { byId, makeConversation } from "../testing/records";
import { loadGoingCalls } from "./going-calls";
import { CALLS } from "./live-calls";

const inRoom = (given: Partial<CallRecord>): CallRecord => {
  const plain = { id: "call", conversationId: "room", createdBy: "anna", video: false, state: "ACTIVE" };
  // The overrides go in after parsing, so the schema neither checks them nor fills them in.
  return { ...v.parse(CallRecord, { ...plain, createdAt: 1, voiceRoom: true }), ...given };
};
const people = (...ids: string[]) => ids.map((userId) => ({ userId, deviceId: `${userId}'s` }));

/**
 * Names anna alone and no sharer, so whatever else shows up later must have come from an answer or
 * a frame.
 */
const activeCall = { id: "call", video: false, state: "ACTIVE", startedAt: 1, participantIds: ["anna"] };
const ROOM = makeConversation("room", { type: "CHANNEL", orgId: "club", voice: true, activeCall });

async function makeListener(answer: unknown) {
  const engine = await makeEngine({
    areas: [CALLS, CALL_LOG],
    state: { conversations: byId(ROOM), communities: { club: { categories: [], channels: [ROOM] } } },
    answers: { "GET /v1/calls/active": answer },
  });
  const tell = (call: CallRecord) => engine.receive({ t: "call", event: "updated", call, extra: {} });
  return { engine, tell, shown: () => summarizeConversationCall(engine.state.get(), "room") };
}

test("after an absence everybody in a room is known, and who shares a screen", async () => {
  const call = inRoom({ participants: people("anna", "ben"), sharing: ["ben"] });
  const { engine, shown } = await makeListener({ calls: [call] });
  expect(shown()).toMatchObject({ people: ["anna"], sharing: [] });
  await loadGoingCalls(engine);
  expect(shown()).toMatchObject({ people: ["anna", "ben"], sharing: ["ben"] });
});

test("what is told of a call outlives an older answer, its end too", async () => {
  const old = { calls: [inRoom({ participants: people("anna") })] };
  let tellFirst: (() => Promise<void>) | undefined;
  const { engine, tell, shown } = await makeListener(async () => {
    // The frame lands after the request has begun and before its answer, which then still names
    // anna alone.
    await tellFirst?.();
    return old;
  });
  tellFirst = () => tell(inRoom({ participants: people("anna", "ben") }));
  await loadGoingCalls(engine);
  expect(shown()?.people).toEqual(["anna", "ben"]);
  // The late answer still calls it ACTIVE, so null proves that it doesn't bring an ended call
  // back.
  tellFirst = () => tell(inRoom({ state: "ENDED" }));
  await loadGoingCalls(engine);
  expect(shown()).toBeNull();
});

test("a device that was torn out of a call doesn't keep its seat there", async () => {
  const call = inRoom({ participants: [...people("anna"), { userId: "me", deviceId: "here" }] });
  // The second call has no participants, so this device holds no seat there and must send no leave
  // for it.
  const { engine } = await makeListener({ calls: [call, inRoom({ id: "other", conversationId: "dm" })] });
  await loadGoingCalls(engine);
  const left = () => engine.requests.map(({ route }) => route).filter((route) => route.endsWith("/leave"));
  // loadGoingCalls doesn't wait for the leave request, so it may go out after the load has
  // settled.
  await vi.waitFor(() => expect(left()).toEqual(["POST /v1/calls/call/leave"]));
});
