/**
 * What the frame shows of all conversations, wherever the user is. With thousands of them, each list and count is worked
 * out once for a change that can matter to it, and what is asked of one community doesn't look through the others.
 */
import {
  activeDirectConversations,
  archivedDirectConversations,
  byRecentActivity,
  countUnreadDirectConversations,
  isConversationMuted,
  isDirectConversation,
  messageRequestConversations,
  nextMuteEnd,
  titleUnreadCounts,
  totalMentions,
  unreadCount,
} from "../../application/conversation-lists";
import type { Conversation } from "../../application/records/conversations";
import type { AppState } from "../../application/state/app-state";

type Select<Value> = (state: AppState) => Value;
type Slice = "conversations" | "communities" | "local" | "nav";

/** The same answer for everybody who asks, until one of these slices changes or a mute in them ends. */
function shared<Value>(slices: readonly [Slice, ...Slice[]], select: Select<Value>): Select<Value> {
  const known = new WeakMap<object, { of: AppState[Slice][]; until: number; value: Value }>();
  return (state) => {
    const of = slices.map((slice) => state[slice]);
    const last = known.get(state[slices[0]]);
    if (last && Date.now() < last.until && of.every((slice, at) => slice === last.of[at])) return last.value;
    const value = select(state);
    known.set(state[slices[0]], {
      of,
      until: slices.includes("nav") ? firstMuteEnd(state) : Infinity,
      value,
    });
    return value;
  };
}

function firstMuteEnd({ nav }: AppState): number {
  return Math.min(...Object.keys(nav).map((id) => nextMuteEnd({ nav }, id) ?? Infinity));
}

/** In their order of a while ago: a list that is sorted but for a few is sorted again in one pass. */
const directOnes = shared(["conversations"], (state) => {
  const direct = Object.values(state.conversations).filter(isDirectConversation);
  return byId(direct.sort(byRecentActivity(state)));
});

const withDirectOnes = (state: AppState): AppState => ({ ...state, conversations: directOnes(state) });
const idsOf = (conversations: readonly Conversation[]) => conversations.map(({ id }) => id);

export const activeDirectIds = shared(["local", "conversations"], (state) =>
  idsOf(activeDirectConversations(withDirectOnes(state))),
);
export const archivedDirectIds = shared(["local", "conversations"], (state) =>
  idsOf(archivedDirectConversations(withDirectOnes(state))),
);
export const messageRequestIds = shared(["local", "conversations"], (state) =>
  idsOf(messageRequestConversations(state)),
);
export const unreadDirectCount = shared(["local", "conversations", "nav"], countUnreadDirectConversations);
/** Those that call for the user, the latest first. */
export const unreadDirectIds = shared(["local", "conversations", "nav"], (state) =>
  activeDirectIds(state).filter((id) => {
    const conversation = state.conversations[id];
    return unreadCount(state, id) > 0 && conversation && !isConversationMuted(state, conversation);
  }),
);
export const mentionCount = shared(["local", "conversations"], totalMentions);
export const titleCounts = shared(["local", "conversations", "nav"], titleUnreadCounts);

const byCommunity = shared(["conversations"], ({ conversations }) => {
  const groups: Record<string, Record<string, Conversation>> = {};
  for (const conversation of Object.values(conversations)) {
    if (conversation.orgId === null) continue;
    const group = groups[conversation.orgId] ?? {};
    group[conversation.id] = conversation;
    groups[conversation.orgId] = group;
  }
  return groups;
});

/** The state with no conversations but the community's own. */
export function communityPart(state: AppState, orgId: string): AppState {
  return { ...state, conversations: byCommunity(state)[orgId] ?? {} };
}

const liveDirectory = shared(["communities"], ({ communities }) =>
  Object.fromEntries(
    Object.entries(communities).map(([orgId, list]) => {
      return [orgId, { ...list, channels: list.channels.filter(({ activeCall }) => activeCall) }];
    }),
  ),
);

/** The state with no channels to join but those where people talk. */
export function withLiveChannels(state: AppState): AppState {
  return { ...state, communities: liveDirectory(state) };
}

function byId(conversations: readonly Conversation[]): AppState["conversations"] {
  return Object.fromEntries(conversations.map((conversation) => [conversation.id, conversation]));
}

/** For lists of ids, of which there may be thousands. */
export function sameIds(one: readonly string[], other: readonly string[]): boolean {
  return one === other || (one.length === other.length && one.every((id, at) => id === other[at]));
}
