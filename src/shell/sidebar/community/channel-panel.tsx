/** A community's channels by category, as the user has arranged them, and as its managers may rearrange them. */
import { ListFilter } from "lucide-react";
import { useMemo, useRef, useState } from "react";
import { hasLastAnswer, nextMuteEnd } from "../../../application/lists/conversation-lists";
import { useAppState, useServerFeature } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { useOwnDialog } from "../../../application/ui/dialogs/own-dialog";
import { useDragReorder } from "../../../application/ui/lists/drag-reorder";
import { usePointing } from "../../../application/ui/lists/use-pointing";
import { useRedrawAt } from "../../../application/ui/redraw-at";
import { useCommunityChannels } from "../../../community/channels/channel-lists";
import {
  buildChannelTree,
  type ChannelRow,
  filterChannelGroups,
  getCommunityCategories,
  listCommunityChannelRows,
  unreadJoinedChannelIds,
} from "../../../community/channels/channel-tree";
import { useOrgDetail } from "../../../community/permissions/access";
import { communityPart, sameIds, shared } from "../../lists/shown-conversations";
import { useShownRoute } from "../../shown-route";
import { useListFilters, usePlacedIds } from "../list-filters";
import { CategorySection } from "./category-section";
import { ChannelRowItem } from "./channel-row-item";
import { ChannelVisibilityDialog } from "./channel-visibility-dialog";
import { layoutAfterDrop } from "./drop-in-tree";
import { useMovedLayouts, withMovedLayout } from "./moved-layout";
import { PanelTree } from "./place";
import "./channel-panel.css";

const sameRows = (one: readonly ChannelRow[], other: readonly ChannelRow[]) =>
  keepUnchanged(one, other) === one;

export function ChannelPanel({ orgId }: { orgId: string }) {
  const { conversationId } = useShownRoute();
  const { perms } = useOrgDetail(orgId);
  const dialog = useOwnDialog();
  const list = useRef<HTMLDivElement>(null);
  const { moved, save: saveLayout } = useMovedLayouts(orgId);
  const canHide = useServerFeature("channel-preferences");
  useCommunityChannels(orgId);

  const known = {
    rows: useChannelRows(orgId, conversationId),
    categories: useAppState((state) => getCommunityCategories(state, orgId)),
  };
  const { rows, categories } = moved.reduce(withMovedLayout, known);
  const prefs = useAppState(({ nav }) => nav[orgId]);
  const rulesId = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.rulesChannel?.channelId);
  const placed = usePlacedIds(orgId);
  const hidden = new Set(prefs?.hidden);
  const filters = useListFilters(orgId);
  const { calling, pointing } = useCallingRows(rows, conversationId, prefs?.collapsed);
  const groups = filterChannelGroups(rows, categories, {
    placed,
    keepEmpty: categories.some(({ canCreateChannels, canManage }) => canCreateChannels || canManage),
    collapsed: new Set(prefs?.collapsed),
    selectedId: conversationId,
    calling,
    notSent: useAppState((state) => state.notSent),
    hidden,
    ...filters,
  });
  const tree = buildChannelTree(rows, categories, true);

  useDragReorder(
    list,
    (source, target, place) => {
      const layout = layoutAfterDrop(tree, source, target, place);
      if (layout) saveLayout(layout, { id: source.id, tree }, "Couldn't move it.");
    },
    perms.canManageChannels,
  );

  const left = rows.filter(({ id, mentions }) => hidden.has(id) && mentions === 0 && id !== conversationId);
  const { show, ui } = dialog;
  const place = useMemo(() => ({ orgId, perms, show, saveLayout }), [orgId, perms, show, saveLayout]);
  return (
    <div ref={list} className="channel-panel" {...pointing}>
      {rows.length === 0 && groups.length === 0 && <p className="sidebar-note">No channels here yet.</p>}
      {rows.length > 0 && groups.length === 0 && filters.unreadOnly && (
        <p className="sidebar-note">No unread channels here.</p>
      )}
      <PanelTree value={tree}>
        {groups.map((group) => (
          <CategorySection key={group.key} group={group} place={place}>
            {group.shown.map((row) => (
              <ChannelRowItem
                key={row.id}
                row={row}
                place={place}
                isOpen={row.id === conversationId}
                isRules={row.id === rulesId}
              />
            ))}
          </CategorySection>
        ))}
      </PanelTree>
      {canHide && rows.length > 0 && (
        <button
          type="button"
          className="list-row"
          onClick={() => show((onClose) => <ChannelVisibilityDialog orgId={orgId} onClose={onClose} />)}
        >
          <ListFilter size={18} aria-hidden />
          <span className="list-row-name">
            {left.length > 0 ? `${left.length} hidden · Browse channels` : "Browse channels"}
          </span>
        </button>
      )}
      {ui}
    </div>
  );
}

/**
 * None comes or goes while somebody points at the list: a press would get the neighbour of what it was meant for. Whoever
 * folds a category means what calls now.
 */
function useCallingRows(
  rows: readonly ChannelRow[],
  openId: string | null,
  folded: readonly string[] | undefined,
) {
  const { isPointing, pointing } = usePointing();
  const [kept, keep] = useState({ calling: [] as readonly string[], folded });
  const known = isPointing && kept.folded === folded ? kept.calling : unreadJoinedChannelIds(rows);
  const calling = openId === null || known.includes(openId) ? known : [...known, openId];
  if (kept.folded !== folded || !sameIds(kept.calling, calling)) keep({ calling, folded });
  return { calling, pointing };
}

function useChannelRows(orgId: string, openId: string | null): readonly ChannelRow[] {
  // Whoever reads a ticket that was closed keeps it until they go.
  const openTicket = useAppState(({ conversations }) => {
    return openId !== null && conversations[openId]?.closedTicket ? openId : null;
  });
  useRedrawAt(useAppState((state) => nextMuteEnd(state, orgId)));
  const rowsOf = useMemo(
    () =>
      shared(["local", "conversations", "communities", "calls", "nav"], (state) =>
        listCommunityChannelRows(
          communityPart(state, orgId),
          orgId,
          (channel) => channel.id === openTicket || hasLastAnswer(state, channel),
        ),
      ),
    [orgId, openTicket],
  );
  // Asked anew with each drawing: a mute may have ended while the state is the same.
  return useAppState((state) => rowsOf(state), sameRows);
}
