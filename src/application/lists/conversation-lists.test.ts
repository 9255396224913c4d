import { expect, test } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { byId, makeConversation } from "../../testing/records";
import type { ConversationSummary } from "../engine/reading/conversation-summaries";
import { INITIAL_APP_STATE } from "../state/app-state";
import {
  activeDirectConversations,
  communityUnreadTotals,
  countUnreadDirectConversations,
  groupUnreadConversations,
  orderBySavedOrder,
  summarizeConversationCall,
  titleUnreadCounts,
  totalMentions,
  windowTitleText,
} from "./conversation-lists";

const summary = (id: string, given: Partial<ConversationSummary>) => ({
  id,
  unread: 0,
  mentions: 0,
  ...given,
});
const channel = (id: string, orgId: string): Conversation =>
  makeConversation(id, { type: "CHANNEL", orgId, name: id });

const state = {
  ...INITIAL_APP_STATE,
  conversations: byId(
    makeConversation("old", { createdAt: 5 }),
    makeConversation("new"),
    makeConversation("muted"),
    makeConversation("away"),
    makeConversation("asks", { request: { state: "pending", incoming: true, limit: 3 } }),
    channel("loud", "o"),
    channel("hidden", "o"),
    { ...channel("archived", "o"), archived: true },
  ),
  local: byId(
    summary("new", { unread: 120, lastActivityAt: 9 }),
    summary("muted", { unread: 3, mentions: 1, lastActivityAt: 7 }),
    summary("away", { unread: 1, archivedAt: 1 }),
    summary("asks", { unread: 1 }),
    summary("loud", { unread: 2, mentions: 1, lastActivityAt: 8 }),
    summary("hidden", { unread: 1 }),
    summary("archived", { unread: 5, mentions: 5 }),
    summary("left", { unread: 4, mentions: 4 }),
  ) as Record<string, ConversationSummary>,
  nav: {
    personal: { ...EMPTY_WORKSPACE_PREFS, notify: { muted: "none" as const } },
    o: { ...EMPTY_WORKSPACE_PREFS, hidden: ["hidden"] },
  },
};

test("lists and marks leave out what was put away, silenced or not yet accepted", () => {
  expect(activeDirectConversations(state).map(({ id }) => id)).toEqual(["new", "muted", "old"]);
  expect(countUnreadDirectConversations(state)).toBe(1);
  expect(totalMentions(state)).toBe(2);
  expect(groupUnreadConversations(state)).toEqual([
    { orgId: null, title: "Direct messages and groups", ids: ["new"] },
    { orgId: "o", title: "Community", ids: ["loud"] },
  ]);
  expect(communityUnreadTotals(state, "o")).toEqual({ unread: 2, mentions: 1 });
  expect(titleUnreadCounts(state)).toEqual({ count: 121, activity: true });
  expect(windowTitleText(titleUnreadCounts(state))).toBe("(99+) Vantro");
});

test("what was answered in a closed ticket counts for whoever opened it, until they have read it", () => {
  const closed = { ...channel("ticket", "o"), archived: true, closedTicket: true };
  const countsWith = (unread: number, mentions: number) => {
    const local = { ticket: summary("ticket", { unread, mentions }) as ConversationSummary };
    const now = { ...state, conversations: byId(closed), local };
    return [totalMentions(now), communityUnreadTotals(now, "o").unread, groupUnreadConversations(now).length];
  };
  expect(countsWith(2, 1)).toEqual([1, 2, 1]);
  expect(countsWith(0, 0)).toEqual([0, 0, 0]);
});

test("a call shows who was announced until its people are known", () => {
  const activeCall = { id: "call", video: true, state: "ACTIVE", startedAt: 3, participantIds: ["a", "b"] };
  const conversations = byId({ ...channel("room", "o"), activeCall });
  const call = {
    id: "call",
    conversationId: "room",
    createdBy: "a",
    video: false,
    state: "ACTIVE",
    createdAt: 4,
  };
  const live = { ...call, endedAt: null, endReason: null, voiceRoom: true, hands: [], sharing: ["b", "c"] };
  const asked = (participants?: { userId: string; deviceId: string }[]) =>
    summarizeConversationCall(
      { ...state, conversations, calls: { room: { ...live, participants } } },
      "room",
    );
  expect(asked()).toEqual({ video: false, people: ["a", "b"], sharing: ["b"], since: 4 });
  const twice = [1, 2].map((device) => ({ userId: "c", deviceId: String(device) }));
  expect(asked(twice)).toMatchObject({ people: ["c"], sharing: ["c"] });
  expect(summarizeConversationCall(state, "old")).toBeNull();
});

test("items without a saved place keep their order behind the others", () => {
  const order = (saved?: string[]) => orderBySavedOrder(["a", "b", "c", "d"], saved, (item) => item).join("");
  expect([order(["d", "gone", "b"]), order()]).toEqual(["dbac", "abcd"]);
});
