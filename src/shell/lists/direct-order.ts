/**
 * The direct conversations, the newest activity first. Between two messages little of the order changes, and with thousands
 * of conversations only that little is worked out again.
 */
import type { ConversationSummary } from "../../application/engine/reading/conversation-summaries";
import { activeDirectConversations, byRecentActivity } from "../../application/lists/conversation-lists";
import type { AppState } from "../../application/state/app-state";
import { byId } from "../../application/state/by-id";

type Summaries = AppState["local"];

interface Order {
  local: Summaries;
  ids: readonly string[];
}

/** Above this, sorting everything is no slower. */
const MOST_MOVED = 50;

const orders = new WeakMap<AppState["conversations"], Order>();

const lists = new WeakMap<Summaries, readonly ConversationSummary[]>();

/** Reading a record with thousands of members takes longer than all that is asked of them. */
export function summariesOf(local: Summaries): readonly ConversationSummary[] {
  const known = lists.get(local) ?? Object.values(local);
  lists.set(local, known);
  return known;
}

export function activeDirectIds(state: AppState): readonly string[] {
  const { conversations, local } = state;
  const last = orders.get(conversations);
  if (last?.local === local) return last.ids;
  const moved = last ? movedSince(last.local, local) : [];
  const ids = last && moved.length <= MOST_MOVED ? moveWithin(last.ids, moved, state) : idsOf(state);
  orders.set(conversations, { local, ids });
  return ids;
}

function idsOf(state: AppState): string[] {
  return activeDirectConversations(state).map(({ id }) => id);
}

function movedSince(before: Summaries, now: Summaries): string[] {
  const earlier = summariesOf(before);
  return summariesOf(now)
    .filter((summary, at) => {
      const known = earlier[at]?.id === summary.id ? earlier[at] : before[summary.id];
      if (summary === known) return false;
      return summary.lastActivityAt !== known?.lastActivityAt || summary.archivedAt !== known.archivedAt;
    })
    .map(({ id }) => id);
}

function moveWithin(ids: readonly string[], moved: readonly string[], state: AppState): readonly string[] {
  if (moved.length === 0) return ids;
  const gone = new Set(moved);
  const order = ids.filter((id) => !gone.has(id));
  const compare = byRecentActivity(state);
  for (const conversation of activeDirectConversations(onlyThose(state, moved))) {
    const at = order.findIndex((id) => {
      const other = state.conversations[id];
      return other !== undefined && compare(conversation, other) < 0;
    });
    order.splice(at < 0 ? order.length : at, 0, conversation.id);
  }
  return order;
}

/** The state with no conversations but these. */
export function onlyThose(state: AppState, ids: readonly string[]): AppState {
  const conversations = ids.flatMap((id) => state.conversations[id] ?? []);
  return { ...state, conversations: byId(conversations) };
}
