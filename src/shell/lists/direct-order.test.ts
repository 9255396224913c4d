import { expect, test } from "vitest";
import type { ConversationSummary } from "../../application/engine/reading/conversation-summaries";
import { activeDirectConversations } from "../../application/lists/conversation-lists";
import { type AppState, INITIAL_APP_STATE } from "../../application/state/app-state";
import { byId, makeConversation } from "../../testing/records";
import { activeDirectIds } from "./direct-order";

const sorted = (state: AppState) => activeDirectConversations(state).map(({ id }) => id);

test("the order follows every change as if all had been sorted anew", () => {
  const conversations = Array.from({ length: 12 }, (_, at) =>
    makeConversation(`c${at}`, { type: at % 5 === 4 ? "CHANNEL" : "GROUP", createdAt: at }),
  );
  let state: AppState = { ...INITIAL_APP_STATE, conversations: byId(...conversations) };
  expect(activeDirectIds(state)).toEqual(sorted(state));
  const change = (id: string, summary: Partial<ConversationSummary>) => {
    const next = { ...state.local[id], id, ...summary } as ConversationSummary;
    state = { ...state, local: { ...state.local, [id]: next } };
    expect(activeDirectIds(state)).toEqual(sorted(state));
  };
  change("c0", { lastActivityAt: 100 });
  change("c7", { lastActivityAt: 50 });
  change("c0", { archivedAt: 1 });
  change("c0", { archivedAt: null, lastActivityAt: 3 });
  change("c4", { lastActivityAt: 200 });
  const before = activeDirectIds(state);
  change("c7", { unread: 3 });
  expect(activeDirectIds(state)).toBe(before);
});
