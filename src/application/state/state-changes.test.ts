/*
 * Checks the state changes by passing hand-made states through them and comparing the results. An
 * open conversation, `c1`, with a gap in its messages is the starting point for the message cases
 * and for the table of changes that must have no effect. In that table the comparison is by
 * identity, since handing back the same record is part of what the functions promise. Other cases
 * begin at the initial state and feed the result of one change into the next.
 */
import { expect, test } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import type { CallRecord } from "../../../contract/conversations/call-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { makeMessage } from "../../testing/local-message";
import { type AppState, type BotReply, INITIAL_APP_STATE, type KnownUser } from "./app-state";
import {
  addBotReply,
  addNotice,
  applyCallRecord,
  applyPresences,
  applyTyping,
  mergeUserRecord,
  removeBotReply,
  removeCommunity,
  removeNotice,
  setMessageWindow,
  showMessage,
} from "./state-changes";

const anna: KnownUser = {
  id: "anna",
  username: "anna",
  displayName: "Anna",
  avatarColor: 2,
  statusText: null,
};
const call = { id: "1", conversationId: "c1", state: "ACTIVE" } as CallRecord;
const reply: BotReply = {
  interactionId: "0",
  conversationId: "c1",
  botId: "b",
  command: "c",
  content: "",
  at: 0,
};
const [first, second, third] = [makeMessage("1", 1), makeMessage("2", 2), makeMessage("3", 2)];
/**
 * Handed over out of order, the two are sorted, which leaves a gap for `second` between them.
 */
const opened = setMessageWindow(INITIAL_APP_STATE, "c1", [third, first], true);

const shown = (state: AppState) => state.messages.c1?.items;

test("a message takes its place in an open conversation, once", () => {
  const edited = { ...second, text: "edited" };
  // The inner call puts `second` before `third`; the outer one finds its id at index 1 and swaps
  // in the edited copy there.
  const state = showMessage(showMessage(opened, second), edited);
  expect(shown(state)).toEqual([first, edited, third]);
  expect(state.messages.c1?.hasMore).toBe(true);
});

test("a window around an older message takes no others", () => {
  const detached = { ...opened, messages: { c1: { items: [first], hasMore: false, detached: true } } };
  expect(showMessage(detached, second)).toBe(detached);
  // The id at index 0 is the same but the object isn't, so the replacement goes through even in a
  // detached window.
  expect(shown(showMessage(detached, { ...first, pinned: true }))).toEqual([{ ...first, pinned: true }]);
});

test.each<[string, (state: AppState) => AppState]>([
  [
    "a message of a conversation that isn't open",
    (state) => showMessage(state, makeMessage("x", 1, { conversationId: "c2" })),
  ],
  ["a message that is shown already", (state) => showMessage(state, first)],
  ["the end of typing that nobody saw", (state) => applyTyping(state, "c1", "anna", false, 0)],
  ["the presence of a stranger", (state) => applyPresences(state, [{ userId: "stranger", online: true }])],
  ["a community that is gone", (state) => removeCommunity(state, "gone")],
  ["the end of an unknown call", (state) => applyCallRecord(state, { ...call, state: "ENDED" })],
  ["a bot's answer that is gone", (state) => removeBotReply(state, "c1", "gone")],
  ["a notice that is gone", (state) => removeNotice(state, 1)],
])("%s changes nothing", (_, change) => {
  // The end of a call rebuilds the conversation and community records even when nothing matches;
  // `keepUnchanged` is what lets that row get the old state back.
  expect(change(opened)).toBe(opened);
});

test("typing runs out by itself or is taken back", () => {
  const typing = applyTyping(INITIAL_APP_STATE, "c1", "anna", true, 1000);
  // The entry is a deadline: 1000 + 6000 = 7000. Taking it back leaves an empty map under the
  // conversation.
  expect(typing.typing).toEqual({ c1: new Map([["anna", 7000]]) });
  expect(applyTyping(typing, "c1", "anna", false, 2000).typing).toEqual({ c1: new Map() });
});

test("a presence without a known name follows the flag", () => {
  const state = { ...INITIAL_APP_STATE, users: { anna } };
  expect(applyPresences(state, [{ userId: "anna", online: true, presence: "dnd" }]).users.anna).toMatchObject(
    {
      online: true,
      presence: "dnd",
    },
  );
  // "away" isn't among the four known names, so `online: false` decides and the result is
  // "offline".
  expect(
    applyPresences(state, [{ userId: "anna", online: false, presence: "away" }]).users.anna,
  ).toMatchObject({ presence: "offline" });
});

test("a community goes with its conversations and their calls, and a call when it has ended", () => {
  const conversation = (id: string, orgId: string | null) => ({ id, orgId }) as Conversation;
  // Calls are kept by conversation, so one call id yields two entries, under `c1` and under `a`.
  const state = {
    ...applyCallRecord(applyCallRecord(INITIAL_APP_STATE, call), { ...call, conversationId: "a" }),
    orgs: [{ id: "o1" }, { id: "o2" }] as Org[],
    conversations: { a: conversation("a", "o1"), b: conversation("b", "o2"), c: conversation("c", null) },
  };
  const left = removeCommunity(state, "o1");
  expect(left.orgs).toEqual([{ id: "o2" }]);
  expect(Object.keys(left.conversations)).toEqual(["b", "c"]);
  expect(Object.keys(left.calls)).toEqual(["c1"]);
  // The entry under `c1` still has the id of the ended call, so it is removed and no call is left.
  expect(applyCallRecord(left, { ...call, state: "ENDED" }).calls).toEqual({});
});

test("the newest twenty answers of bots and four notices stay", () => {
  let state = INITIAL_APP_STATE;
  // Twenty-one rounds, 0 to 20, are one more than the replies kept: answer 0 drops out, and of the
  // notices 17 to 20 remain.
  for (let number = 0; number < 21; number++) {
    state = addBotReply(state, { ...reply, interactionId: `${number}` });
    state = addNotice(state, { id: number, kind: "info", text: "" });
  }
  // A known interaction id is passed over whatever its content, so the earlier answer stands.
  expect(addBotReply(state, { ...reply, interactionId: "5", content: "again" })).toBe(state);
  expect(state.botReplies.c1?.map(({ interactionId }) => interactionId)).toEqual(
    Array.from({ length: 20 }, (_, index) => `${index + 1}`),
  );
  expect(removeNotice(state, 18).notices.map(({ id }) => id)).toEqual([17, 19, 20]);
});

test("what a list leaves out of a person stays as it was known, and what it empties is gone", () => {
  const fetched = {
    ...anna,
    displayName: "Anna B.",
    statusEmoji: null,
    notificationsPaused: null,
    online: null,
    photoRev: null,
    presence: null,
    pronouns: undefined,
    avatarMedia: undefined,
    profileStyle: undefined,
    tag: null,
    bot: undefined,
  };
  const tag = { orgId: "o", text: "LYRX", color: null };
  const known = { ...anna, online: true, photoRev: 3, pronouns: "she", statusEmoji: "🌱", tag };
  const none = { avatarMedia: null, profileStyle: null, tag: null };
  // A null `online` falls back to the known true, while null clears `photoRev`, `statusEmoji` and
  // `tag`. Undefined `pronouns` keep "she"; `avatarMedia` and `profileStyle`, unknown on both
  // sides, become null.
  expect(mergeUserRecord(fetched, known)).toEqual({ ...fetched, ...none, online: true, pronouns: "she" });
});
