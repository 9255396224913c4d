import { expect, onTestFinished, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS, PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import type { ConversationSummary } from "../../application/engine/reading/conversation-summaries";
import { type AppState, INITIAL_APP_STATE } from "../../application/state/app-state";
import { byId, makeConversation } from "../../testing/records";
import { titleCounts, unreadDirectCount, unreadDirectIds } from "./shown-conversations";

const news = (id: string, unread: number, mentions = 0) => ({ id, unread, mentions }) as ConversationSummary;

test("a muted conversation counts again as soon as its mute has ended", () => {
  vi.useFakeTimers({ now: 1000 });
  onTestFinished(() => void vi.useRealTimers());
  const mutedUntil = { quiet: 5000 };
  const state: AppState = {
    ...INITIAL_APP_STATE,
    conversations: byId(
      makeConversation("loud", { type: "GROUP" }),
      makeConversation("quiet", { type: "GROUP" }),
      makeConversation("read", { type: "GROUP" }),
    ),
    local: byId(news("loud", 2), news("quiet", 3), news("read", 0)),
    nav: { [PERSONAL_WORKSPACE]: { ...EMPTY_WORKSPACE_PREFS, mutedUntil } },
  };
  const shown = () => [unreadDirectIds(state), unreadDirectCount(state), titleCounts(state).count];
  expect(shown()).toEqual([["loud"], 1, 2]);
  vi.setSystemTime(5001);
  expect(shown()).toEqual([["loud", "quiet"], 2, 5]);
});
