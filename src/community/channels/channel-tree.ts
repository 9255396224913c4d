/** A community's channels as its panel shows them: by category, with what the user has put aside left out. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import { compareStrings } from "../../application/lists/conversation-lists";
import type { AppState, CategoryRecord } from "../../application/state/app-state";

export interface ChannelRow
  extends Pick<
    Conversation,
    | "id"
    | "categoryId"
    | "categoryName"
    | "categoryPosition"
    | "position"
    | "kind"
    | "closed"
    | "voice"
    | "format"
    | "topic"
    | "canManage"
    | "archived"
  > {
  name: string;
  joined: boolean;
  unread: number;
  mentions: number;
  muted: boolean;
  liveCall: boolean;
}

export function makeChannelRow(
  channel: Conversation,
  joined: boolean,
  unread: number,
  mentions: number,
  muted: boolean,
  liveCall: boolean,
): ChannelRow {
  const { id, categoryId, categoryName, categoryPosition, position } = channel;
  const { kind, closed, voice, format, topic, canManage, archived } = channel;
  const place = { categoryId, categoryName, categoryPosition, position };
  const name = channel.name || "channel";
  const own = { joined, unread, mentions, muted, liveCall };
  return { id, name, ...place, kind, closed, voice, format, topic, ...own, canManage, archived };
}

/** The channels that the user is in, then those that they could join. Archived ones only where they still show. */
export function listCommunityChannelRows(
  state: AppState,
  orgId: string,
  showsArchived: (channel: Conversation) => boolean = () => false,
): ChannelRow[] {
  const prefs = state.nav[orgId];
  const now = Date.now();
  const isLive = ({ id, activeCall }: Conversation) => id in state.calls || activeCall !== null;
  const joined = Object.values(state.conversations)
    .filter(
      (channel) =>
        channel.type === "CHANNEL" &&
        channel.orgId === orgId &&
        channel.joined &&
        (!channel.archived || showsArchived(channel)) &&
        !state.local[channel.id]?.archivedAt,
    )
    .map((channel) => {
      const { unread = 0, mentions = 0 } = state.local[channel.id] ?? {};
      const muted = effectiveNotifyLevel(prefs, channel.id, channel.categoryId, now) === "none";
      return makeChannelRow(channel, true, unread, mentions, muted, isLive(channel));
    });
  const others = (state.communities[orgId]?.channels ?? [])
    .filter(({ id, archived }) => !archived && !state.conversations[id]?.joined)
    .map((channel) => makeChannelRow(channel, false, 0, 0, false, isLive(channel)));
  return [...joined, ...others];
}

export function getCommunityCategories(state: AppState, orgId: string | null): readonly CategoryRecord[] {
  return (orgId && state.communities[orgId]?.categories) || [];
}

export interface ChannelGroup {
  key: string;
  /** Null for the channels without a category, like the title. */
  categoryId: string | null;
  title: string | null;
  channels: ChannelRow[];
}

function categoryKey(categoryId: string | null): string {
  return `category:${categoryId || "none"}`;
}

function lowerOrEmpty(text: string | null | undefined): string {
  return (text ?? "").toLowerCase();
}

type Category = Pick<CategoryRecord, "id" | "name" | "position">;

/** With `keepEmpty`, categories without channels are there too, for those who could fill them. */
export function buildChannelTree(
  rows: readonly ChannelRow[],
  categories: readonly Category[],
  keepEmpty: boolean,
): ChannelGroup[] {
  const places = new Map(orderCategories(rows, categories).map(({ id }, place) => [id, place]));
  const byCategory = new Map<string | null, ChannelRow[]>();
  if (keepEmpty) for (const { id } of categories) byCategory.set(id, []);
  for (const row of rows) {
    const id = row.categoryId || null;
    const channels = byCategory.get(id);
    if (channels) channels.push(row);
    else byCategory.set(id, [row]);
  }
  const groups = [...byCategory].map(([categoryId, channels]): ChannelGroup => {
    const name = categories.find(({ id }) => id === categoryId)?.name ?? channels[0]?.categoryName ?? "";
    const title = categoryId === null ? null : name;
    return { key: categoryKey(categoryId), categoryId, title, channels: channels.sort(byPlace) };
  });
  const placeOf = ({ categoryId }: ChannelGroup) =>
    categoryId === null ? -1 : (places.get(categoryId) ?? places.size);
  return groups.sort(
    (one, other) =>
      placeOf(one) - placeOf(other) ||
      compareStrings(lowerOrEmpty(one.title), lowerOrEmpty(other.title)) ||
      compareStrings(one.categoryId ?? "", other.categoryId ?? ""),
  );
}

/** Channels may name categories that the list lacks. */
function orderCategories(rows: readonly ChannelRow[], categories: readonly Category[]): Category[] {
  const known = new Map(categories.map((category) => [category.id, category]));
  for (const { categoryId, categoryName, categoryPosition } of rows) {
    if (!categoryId || categoryPosition === null || known.has(categoryId)) continue;
    known.set(categoryId, { id: categoryId, name: categoryName ?? "", position: categoryPosition });
  }
  return [...known.values()].sort(byPlace);
}

function byPlace(one: Category, other: Category): number {
  return (
    one.position - other.position ||
    compareStrings(lowerOrEmpty(one.name), lowerOrEmpty(other.name)) ||
    compareStrings(one.id, other.id)
  );
}

export interface ChannelFilter {
  /** Shown elsewhere, among the starred or in a section of the user's own. */
  placed: ReadonlySet<string>;
  keepEmpty: boolean;
  /** The keys of the collapsed groups. */
  collapsed: ReadonlySet<string>;
  selectedId: string | null;
  /** What is open or new, and shows also where the others are put away. */
  calling: readonly string[];
  /** Those with messages of the user's that weren't sent. */
  notSent: readonly string[];
  hideMuted: boolean;
  unreadOnly: boolean;
  hidden: ReadonlySet<string>;
}

export interface FilteredChannelGroup extends ChannelGroup {
  shown: ChannelRow[];
  collapsed: boolean;
  unreadChannels: number;
}

/** What is new, open or unsent shows however much the user has put away. */
export function filterChannelGroups(
  rows: readonly ChannelRow[],
  categories: readonly Category[],
  filter: ChannelFilter,
): FilteredChannelGroup[] {
  const { placed, keepEmpty, selectedId, calling, notSent, hideMuted, unreadOnly, hidden } = filter;
  const tree = buildChannelTree(
    rows.filter(({ id }) => !placed.has(id)),
    categories,
    keepEmpty,
  );
  return tree
    .map((group) => {
      const collapsed = filter.collapsed.has(group.key);
      const isShown = (row: ChannelRow) => {
        if (notSent.includes(row.id)) return true;
        const isOpen = row.id === selectedId;
        if (hideMuted && row.muted && row.mentions === 0) return false;
        if ((unreadOnly || collapsed) && !calling.includes(row.id)) return false;
        return !hidden.has(row.id) || row.mentions > 0 || isOpen;
      };
      const unreadChannels = group.channels.filter(({ unread, muted }) => unread > 0 && !muted).length;
      return { ...group, collapsed, shown: group.channels.filter(isShown), unreadChannels };
    })
    .filter(({ shown, collapsed, channels }) => {
      if (shown.length > 0) return true;
      return !unreadOnly && (collapsed || (keepEmpty && channels.length === 0));
    });
}

export function unreadJoinedChannelIds(rows: readonly ChannelRow[]): string[] {
  return rows.filter(({ joined, unread, mentions }) => joined && unread + mentions > 0).map(({ id }) => id);
}

export function allJoinedMuted(rows: readonly ChannelRow[]): boolean {
  const joined = rows.filter((row) => row.joined);
  return joined.length > 0 && joined.every(({ muted }) => muted);
}

export function channelsToToggleMute(rows: readonly ChannelRow[], muted: boolean): string[] {
  return rows.filter((row) => row.joined && row.muted !== muted).map(({ id }) => id);
}

/** The form in which the service takes the order of a category's channels. */
export function categoryPositions(categoryId: string | null, ids: readonly string[]) {
  return ids.map((id, position) => ({ id, categoryId, position }));
}

export function moveChannelToCategoryEnd(
  channelId: string,
  categoryId: string | null,
  ids: readonly string[],
) {
  return categoryPositions(categoryId, [...ids.filter((id) => id !== channelId), channelId]);
}
