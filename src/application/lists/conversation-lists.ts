/**
 * Which conversations the lists show, in which order, and what their marks count. These are plain passes over the
 * state that answer new lists each time: select them with `shallowEqual`.
 */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import {
  communityMutedUntil,
  conversationMutedUntil,
  effectiveNotifyLevel,
} from "../../../contract/conversations/notify-rules";
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { dueSavedItemCount, workspaceIdFor } from "../preferences/arrangement";
import type { AppState } from "../state/app-state";

export function isDirectConversation({ type }: Pick<Conversation, "type">): boolean {
  return type !== "CHANNEL";
}

/** Channels stand in their community, everything else among the user's people. */
export function sectionOf(conversation: Pick<Conversation, "type"> | null | undefined): "home" | "dms" {
  return conversation?.type === "CHANNEL" ? "home" : "dms";
}

/** Conversations without a community belong to every workspace. */
export function isInWorkspace({ orgId }: Pick<Conversation, "orgId">, workspace: string | null): boolean {
  return orgId === null || orgId === workspace;
}

/** Put away on this device; the service knows nothing of it. */
export function isArchived(state: Pick<AppState, "local">, id: string): boolean {
  return Boolean(state.local[id]?.archivedAt);
}

export function isConversationMuted(state: Pick<AppState, "nav">, conversation: Conversation): boolean {
  const prefs = state.nav[workspaceIdFor(conversation)];
  return effectiveNotifyLevel(prefs, conversation.id, conversation.categoryId) === "none";
}

/** The user has taken it out of their list, where it comes back only while somebody calls them. */
function isHidden({ nav }: Pick<AppState, "nav">, { id, orgId }: Conversation): boolean {
  return orgId !== null && nav[orgId]?.hidden?.includes(id) === true;
}

export function isIncomingMessageRequest({ request }: Pick<Conversation, "request">): boolean {
  return request?.incoming === true;
}

export function unreadCount(state: Pick<AppState, "local">, id: string): number {
  return state.local[id]?.unread ?? 0;
}

export function byRecentActivity(state: Pick<AppState, "local">) {
  const activity = ({ id, createdAt }: Conversation) =>
    Math.max(state.local[id]?.lastActivityAt ?? 0, createdAt);
  return (one: Conversation, other: Conversation): number =>
    activity(other) - activity(one) || compareStrings(one.id, other.id);
}

/** By code units, so that every device has the same order. */
export function compareStrings(one: string, other: string): number {
  if (one === other) return 0;
  return one < other ? -1 : 1;
}

function conversationsWhere(state: AppState, test: (conversation: Conversation) => boolean): Conversation[] {
  return Object.values(state.conversations).filter(test).sort(byRecentActivity(state));
}

export function messageRequestConversations(state: AppState): Conversation[] {
  return conversationsWhere(state, isIncomingMessageRequest);
}

export function activeDirectConversations(state: AppState): Conversation[] {
  return conversationsWhere(
    state,
    (conversation) =>
      isDirectConversation(conversation) &&
      !isArchived(state, conversation.id) &&
      !isIncomingMessageRequest(conversation),
  );
}

export function archivedDirectConversations(state: AppState): Conversation[] {
  return conversationsWhere(
    state,
    (conversation) =>
      isDirectConversation(conversation) &&
      isArchived(state, conversation.id) &&
      !isIncomingMessageRequest(conversation),
  );
}

/** Whoever opened a ticket finds what was answered, also when it was closed with that. */
export function hasLastAnswer(state: Pick<AppState, "local">, { id, closedTicket }: Conversation): boolean {
  return closedTicket && unreadCount(state, id) > 0;
}

/** Nobody can open another archived channel from a list, so whatever is unread there asks for nobody. */
const isOpenPlace = (state: Pick<AppState, "local">, conversation: Conversation | undefined) =>
  conversation !== undefined &&
  (isDirectConversation(conversation) || !conversation.archived || hasLastAnswer(state, conversation));

/** Only where no single community is looked at. */
export function conversationsWithMentions(state: AppState, workspace: string | null): Conversation[] {
  if (workspace !== null) return [];
  return conversationsWhere(
    state,
    (conversation) => (state.local[conversation.id]?.mentions ?? 0) > 0 && isOpenPlace(state, conversation),
  );
}

/** Whether an unread message here is worth a number. */
function isHeard(state: AppState, conversation: Conversation): boolean {
  return (
    !isConversationMuted(state, conversation) &&
    !isArchived(state, conversation.id) &&
    !isIncomingMessageRequest(conversation)
  );
}

export function countUnreadDirectConversations(state: AppState): number {
  return Object.values(state.conversations).filter(
    (conversation) =>
      isDirectConversation(conversation) &&
      unreadCount(state, conversation.id) > 0 &&
      isHeard(state, conversation),
  ).length;
}

export function totalMentions(state: AppState): number {
  return Object.values(state.local).reduce(
    (sum, { id, mentions }) =>
      mentions > 0 && isOpenPlace(state, state.conversations[id]) ? sum + mentions : sum,
    0,
  );
}

function channelsOf(state: AppState, orgId: string | null): Conversation[] {
  if (orgId === null) return [];
  return Object.values(state.conversations).filter(
    (conversation) =>
      conversation.type === "CHANNEL" && conversation.orgId === orgId && isOpenPlace(state, conversation),
  );
}

export function communityUnreadTotals(state: AppState, orgId: string): { unread: number; mentions: number } {
  const totals = { unread: 0, mentions: 0 };
  for (const channel of channelsOf(state, orgId)) {
    const { unread = 0, mentions = 0 } = state.local[channel.id] ?? {};
    totals.mentions += mentions;
    if (unread > 0 && !isHidden(state, channel) && !isConversationMuted(state, channel))
      totals.unread += unread;
  }
  return totals;
}

export function communityUnreadChannelIds(state: AppState, orgId: string | null): string[] {
  return channelsOf(state, orgId)
    .filter(
      ({ id, joined }) => joined && (unreadCount(state, id) > 0 || (state.local[id]?.mentions ?? 0) > 0),
    )
    .map(({ id }) => id);
}

export function laterBadgeCount({ nav, reminders }: AppState): number {
  // A saved message that is due is counted there, and has a reminder of its own as well.
  const fired = reminders.items.filter(
    ({ state, content }) => state === "fired" && content?.source !== "later",
  ).length;
  return dueSavedItemCount(nav[PERSONAL_WORKSPACE]) + fired;
}

export interface TitleCounts {
  /** Messages to the user, and mentions of them. */
  count: number;
  /** Something else is new. */
  activity: boolean;
}

export function titleUnreadCounts(state: AppState): TitleCounts {
  const counts = { count: 0, activity: false };
  for (const conversation of Object.values(state.conversations)) {
    const { unread = 0, mentions = 0 } = state.local[conversation.id] ?? {};
    if ((unread === 0 && mentions === 0) || !isOpenPlace(state, conversation)) continue;
    if (isDirectConversation(conversation)) {
      if (isHeard(state, conversation)) counts.count += unread;
    } else {
      counts.count += mentions;
      counts.activity ||=
        unread > 0 && !isHidden(state, conversation) && !isConversationMuted(state, conversation);
    }
  }
  return counts;
}

function formatBadgeCount(count: number): string {
  return count > 99 ? "99+" : String(count);
}

export function windowTitleText({ count, activity }: TitleCounts, name = "Vantro"): string {
  if (count > 0) return `(${formatBadgeCount(count)}) ${name}`;
  return activity ? `• ${name}` : name;
}

/** Null for no mark, an empty text for a dot. */
export function faviconBadgeText({ count, activity }: TitleCounts): string | null {
  if (count > 0) return count > 9 ? "9+" : String(count);
  return activity ? "" : null;
}

export interface SectionView {
  workspaceId: string;
  id: string;
  name: string;
  collapsed: boolean;
  /** Conversation ids. */
  ids: string[];
}

/** What the user has starred or put into sections of their own: the community's first, then the personal. */
export function collectStarredAndSections(
  state: AppState,
  orgId: string | null,
): { starred: string[]; sections: SectionView[] } {
  const isShown = (id: string) => {
    const conversation = state.conversations[id];
    return conversation !== undefined && isInWorkspace(conversation, orgId) && !isArchived(state, id);
  };
  const starred: string[] = [];
  const sections: SectionView[] = [];
  for (const workspaceId of orgId === null ? [PERSONAL_WORKSPACE] : [orgId, PERSONAL_WORKSPACE]) {
    const prefs = state.nav[workspaceId];
    if (!prefs) continue;
    starred.push(...prefs.starred.filter(isShown));
    for (const { id, name, collapsed, items } of prefs.sections) {
      sections.push({ workspaceId, id, name, collapsed, ids: items.filter(isShown) });
    }
  }
  return { starred, sections };
}

export interface UnreadGroup {
  orgId: string | null;
  title: string;
  ids: string[];
}

/** Everything unread, the direct conversations first, then community by community. */
export function groupUnreadConversations(state: AppState): UnreadGroup[] {
  const unread = conversationsWhere(
    state,
    (conversation) =>
      unreadCount(state, conversation.id) > 0 &&
      isOpenPlace(state, conversation) &&
      isHeard(state, conversation) &&
      !isHidden(state, conversation),
  );
  const direct = unread.filter(isDirectConversation).map(({ id }) => id);
  const groups: UnreadGroup[] = [];
  if (direct.length > 0) groups.push({ orgId: null, title: "Direct messages and groups", ids: direct });
  const byOrg = new Map<string, string[]>();
  for (const conversation of unread) {
    if (isDirectConversation(conversation) || conversation.orgId === null) continue;
    byOrg.set(conversation.orgId, [...(byOrg.get(conversation.orgId) ?? []), conversation.id]);
  }
  for (const [orgId, ids] of byOrg) {
    const title = state.orgs.find(({ id }) => id === orgId)?.name ?? "Community";
    groups.push({ orgId, title, ids });
  }
  return groups;
}

/** The next moment at which a mute in the community ends by itself. */
export function nextMuteEnd({ nav }: Pick<AppState, "nav">, orgId: string): number | null {
  const prefs = nav[orgId];
  const ends = Object.keys(prefs?.mutedUntil ?? {}).map((id) => conversationMutedUntil(prefs, id));
  const future = [...ends, communityMutedUntil(prefs)].filter((end) => end !== null);
  return future.length > 0 ? Math.min(...future) : null;
}

export interface CallSummary {
  video: boolean;
  /** User ids. */
  people: string[];
  sharing: string[];
  since: number | null;
}

/** The call that goes on in a conversation, also in a channel that the user hasn't joined. */
export function summarizeConversationCall(state: AppState, id: string): CallSummary | null {
  const conversation = state.conversations[id];
  const live = state.calls[id];
  // The list of all channels is loaded less often than the user's own.
  const announced = (conversation ?? directoryChannel(state, id))?.activeCall;
  if (!live && !announced) return null;
  const present = callParticipantIds(state, id);
  const people = present.length > 0 ? present : (announced?.participantIds ?? []);
  return {
    video: live?.video ?? announced?.video ?? false,
    people,
    sharing: live?.sharing.filter((userId) => people.includes(userId)) ?? [],
    since: live?.createdAt ?? announced?.startedAt ?? null,
  };
}

function directoryChannel({ communities }: AppState, id: string): Conversation | undefined {
  for (const { channels } of Object.values(communities)) {
    const channel = channels.find((listed) => listed.id === id);
    if (channel) return channel;
  }
  return undefined;
}

function callParticipantIds({ calls, conversations }: AppState, id: string): string[] {
  const live = calls[id];
  if (!live) return [];
  if (live.participants) return [...new Set(live.participants.map(({ userId }) => userId))];
  return conversations[id]?.activeCall?.participantIds ?? [];
}

export function communityVoiceActivity(state: AppState, orgId: string): { live: boolean; sharing: boolean } {
  const calls = channelsOf(state, orgId)
    .map(({ id }) => summarizeConversationCall(state, id))
    .filter((call) => call !== null && call.people.length > 0);
  return { live: calls.length > 0, sharing: calls.some((call) => call !== null && call.sharing.length > 0) };
}

export function communityVoiceChannels(state: AppState, orgId: string | null): Conversation[] {
  return channelsOf(state, orgId)
    .filter(({ voice, joined, archived }) => voice && joined && !archived)
    .sort((one, other) => (one.name ?? "").localeCompare(other.name ?? ""));
}

/** The communities in the user's own order; new ones come last. */
export function orderCommunitiesForRail({ orgs, nav }: Pick<AppState, "orgs" | "nav">): AppState["orgs"] {
  return orderBySavedOrder(orgs, nav[PERSONAL_WORKSPACE]?.railOrder, ({ id }) => id);
}

export function orderBySavedOrder<Item>(
  items: readonly Item[],
  savedIds: readonly string[] = [],
  idOf: (item: Item) => string,
): Item[] {
  const places = new Map(savedIds.map((id, place) => [id, place]));
  const placeOf = (item: Item) => places.get(idOf(item)) ?? savedIds.length;
  return items.toSorted((one, other) => placeOf(one) - placeOf(other));
}
