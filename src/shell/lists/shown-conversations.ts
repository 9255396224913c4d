/**
 * What the frame shows of all conversations, wherever the user is. With thousands of them, each list and count is worked
 * out once for a change that can matter to it, and what is asked of one community doesn't look through the others.
 */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import {
  activeDirectConversations,
  archivedDirectConversations,
  communityUnreadTotals,
  communityVoiceActivity,
  countUnreadDirectConversations,
  isConversationMuted,
  isIncomingMessageRequest,
  messageRequestConversations,
  nextMuteEnd,
  titleUnreadCounts,
  totalMentions,
  unreadCount,
} from "../../application/lists/conversation-lists";
import type { AppState } from "../../application/state/app-state";
import { byId } from "../../application/state/by-id";
import { onlyThose, summariesOf } from "./direct-order";

type Select<Value> = (state: AppState) => Value;
type Slice = "conversations" | "communities" | "local" | "nav" | "calls";

/** The same answer for everybody who asks, until one of these slices changes or a mute in them ends. */
export function shared<Value>(slices: readonly [Slice, ...Slice[]], select: Select<Value>): Select<Value> {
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

const idsOf = (conversations: readonly Conversation[]) => conversations.map(({ id }) => id);

export const archivedDirectIds = shared(["local", "conversations"], (state) => {
  const archived = summariesOf(state.local).filter(({ archivedAt }) => archivedAt);
  return idsOf(
    archivedDirectConversations(
      onlyThose(
        state,
        archived.map(({ id }) => id),
      ),
    ),
  );
});

const requested = shared(["conversations"], ({ conversations }) =>
  idsOf(Object.values(conversations).filter(isIncomingMessageRequest)),
);
export const messageRequestIds = shared(["local", "conversations"], (state) =>
  idsOf(messageRequestConversations(onlyThose(state, requested(state)))),
);

const changed = shared(["local"], ({ local }) =>
  summariesOf(local).filter(({ unread, mentions }) => unread > 0 || mentions > 0),
);

/** The state with nothing but the conversations that hold something new: few, however many there are. */
function withNews(state: AppState): AppState {
  const news = changed(state);
  return {
    ...onlyThose(
      state,
      news.map(({ id }) => id),
    ),
    local: byId(news),
  };
}

/** Who calls for the user, the latest first. */
export const unreadDirectIds = shared(["local", "conversations", "nav"], (state) =>
  idsOf(
    activeDirectConversations(withNews(state)).filter(
      (conversation) => unreadCount(state, conversation.id) > 0 && !isConversationMuted(state, conversation),
    ),
  ),
);
export const unreadDirectCount = shared(["local", "conversations", "nav"], (state) =>
  countUnreadDirectConversations(withNews(state)),
);
export const mentionCount = shared(["local", "conversations"], (state) => totalMentions(withNews(state)));
export const titleCounts = shared(["local", "conversations", "nav"], (state) =>
  titleUnreadCounts(withNews(state)),
);

type Conversations = AppState["conversations"];

function groupByCommunity(conversations: Conversations): ReadonlyMap<string, Conversations> {
  const groups = new Map<string, Conversation[]>();
  for (const conversation of Object.values(conversations)) {
    if (conversation.orgId === null) continue;
    const group = groups.get(conversation.orgId) ?? [];
    group.push(conversation);
    groups.set(conversation.orgId, group);
  }
  return new Map([...groups].map(([orgId, group]) => [orgId, byId(group)]));
}

const byCommunity = shared(["conversations"], ({ conversations }) => groupByCommunity(conversations));

const NONE = byId<Conversation>([]);

const newsByCommunity = shared(["local", "conversations", "nav"], (state) => {
  const news = withNews(state);
  const groups = [...groupByCommunity(news.conversations)];
  return new Map(
    groups.map(([orgId, conversations]) => [orgId, communityUnreadTotals({ ...news, conversations }, orgId)]),
  );
});

const NO_NEWS = { unread: 0, mentions: 0 };

/** What the channels of a community have unread together. */
export function communityNews(state: AppState, orgId: string): { unread: number; mentions: number } {
  return newsByCommunity(state).get(orgId) ?? NO_NEWS;
}

/** The state with no conversations but the community's own. */
export function communityPart(state: AppState, orgId: string): AppState {
  return { ...state, conversations: byCommunity(state).get(orgId) ?? NONE };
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

const voiceByCommunity = shared(["conversations", "calls"], (state) => {
  const groups = [...byCommunity(state)];
  return new Map(
    groups.map(([orgId, conversations]) => [
      orgId,
      communityVoiceActivity({ ...state, conversations }, orgId),
    ]),
  );
});

const NO_VOICE = { live: false, sharing: false };

/** Whether people talk in a community, and show their screens. */
export function communityVoice(state: AppState, orgId: string): { live: boolean; sharing: boolean } {
  return voiceByCommunity(state).get(orgId) ?? NO_VOICE;
}

/** For lists of ids, of which there may be thousands. */
export function sameIds(one: readonly string[], other: readonly string[]): boolean {
  return one === other || (one.length === other.length && one.every((id, at) => id === other[at]));
}
