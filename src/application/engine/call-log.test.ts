/*
 * Checks how calls get into their conversations and into the list of latest calls when this device
 * missed some of their events. Each test builds an engine with prepared answers, feeds it through
 * a sync, a frame or the `refreshed` hook, and then compares the call log with the conversation's
 * summary or stored entry. Work that the engine starts without handing back a promise is polled
 * for.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { CallRecord } from "../../../contract/conversations/call-records";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation } from "../../testing/records";
import { ApiError } from "../api/api";
import { CALL_LOG, noteCall, syncRecentCalls } from "./call-log";
import { CONVERSATIONS } from "./conversations";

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
  // The room isn't asked about at all. The query is cut off because it carries the limit.
  expect(engine.requests.map(({ route }) => route.split("?")[0])).toEqual(["GET /v1/conversations/dm/calls"]);
});

test("a call that ended while this device was away is over in its conversation, too", async () => {
  const begun = { createdBy: "anna", video: false, state: "ACTIVE", createdAt: 5, conversationType: "GROUP" };
  const callIn = (conversationId: string, change = {}) =>
    v.parse(CallRecord, { ...begun, id: `in-${conversationId}`, conversationId, ...change });
  // Anna hung up, but nobody else attended, so for this device the call counts as missed.
  const over = {
    state: "ENDED",
    endedAt: 6,
    endReason: "hangup",
    attended: [{ userId: "anna", seconds: 1 }],
  };
  // There is no answer for "in-going", because a call that the state still lists as running isn't
  // looked up.
  const engine = await makeEngine({
    areas: [CALL_LOG],
    state: { conversations: byId(...["ended", "unknown", "going"].map((id) => makeConversation(id))) },
    answers: {
      "GET /v1/calls/in-ended": { call: callIn("ended", over) },
      "GET /v1/calls/in-unknown": new ApiError(404, "not_found", "Gone"),
    },
  });
  const outcomes = () => engine.state.get().callLog.map(({ callId, outcome }) => [callId, outcome]);
  for (const id of ["ended", "unknown", "going"]) {
    await engine.receive({ t: "call", event: "updated", call: callIn(id), extra: {} });
  }
  expect(new Set(outcomes().map(([, outcome]) => outcome))).toEqual(new Set(["ongoing"]));
  // Leaves "going" as the one running call. For "ended" the state then has no call whose id
  // matches the entry's "in-ended", so the entry counts as past.
  engine.state.update((state) => ({ ...state, calls: { going: callIn("going") } }));

  CALL_LOG.refreshed?.(engine);
  // "in-ended" takes its outcome from the answer. For "in-unknown" the 404 turns the stored entry
  // into a plain "ended", as nothing more can be learned about it.
  const expected = { "in-ended": "missed", "in-unknown": "ended", "in-going": "ongoing" };
  await expect.poll(() => Object.fromEntries(outcomes())).toEqual(expected);
  expect((await engine.store.message("call-in-ended"))?.call?.info).toMatchObject({ outcome: "missed" });
  expect(engine.state.get().local.ended?.lastPreview).toContain("Missed group voice call");

  // What was asked for before its end comes after it.
  await noteCall(engine, callIn("ended"));
  // The late record still says ACTIVE, and an outcome that is already final isn't replaced by
  // "ongoing".
  expect(Object.fromEntries(outcomes())).toEqual(expected);
});

test("a call that is over before its conversation is known stands in it all the same", async () => {
  const conversation = makeConversation("new", { type: "DM" });
  const call = v.parse(CallRecord, {
    id: "c1",
    conversationId: "new",
    createdBy: "anna",
    video: false,
    state: "ENDED",
    createdAt: 5,
    endedAt: 6,
    endReason: "busy",
  });
  const engine = await makeEngine({
    areas: [CONVERSATIONS, CALL_LOG],
    answers: {
      "GET /v1/conversations/new": { conversation },
      "GET /v1/conversations/new/calls": { calls: [call] },
    },
  });
  // Not awaited, so that the call arrives while the conversation is still being loaded. `noteCall`
  // then just remembers the conversation, and its calls are fetched once it has entered the state.
  void engine.receive({ t: "conv.updated", conversationId: "new" });
  await engine.receive({ t: "call", event: "ended", call, extra: {} });
  await expect
    .poll(() => engine.state.get().local.new?.lastPreview)
    .toEqual(expect.stringContaining("Missed voice call"));
});
