/** Marking as read: a channel, a whole category or a community at once. */
import { CheckCheck } from "lucide-react";
import type { Engine } from "../../application/engine/engine";
import { markRead } from "../../application/engine/reading/reading";
import { communityUnreadChannelIds } from "../../application/lists/conversation-lists";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import type { MenuGroup, MenuItem } from "../../application/ui/menus/menu";
import { type ChannelRow, unreadJoinedChannelIds } from "../../community/channels/channel-tree";

export function markAllRead(engine: Engine, ids: readonly string[]): void {
  for (const id of ids) void markRead(engine, id);
}

function markAsRead(engine: Engine, ids: readonly string[]): MenuItem {
  return {
    label: "Mark as read",
    icon: CheckCheck,
    disabled: ids.length === 0,
    onSelect: () => markAllRead(engine, ids),
  };
}

export function useChannelReadEntries(channels: readonly ChannelRow[]): MenuGroup {
  const engine = useEngine();
  const news = unreadJoinedChannelIds(channels);
  return [news.length > 0 && markAsRead(engine, news)];
}

export function useCommunityReadEntries(orgId: string): MenuGroup {
  const engine = useEngine();
  const news = useAppState((state) => communityUnreadChannelIds(state, orgId), shallowEqual);
  return [markAsRead(engine, news)];
}
