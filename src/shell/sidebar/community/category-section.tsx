/** A category of channels, or the channels without one. */
import { Plus } from "lucide-react";
import type { ReactNode } from "react";
import { useAppState } from "../../../application/state/engine-context";
import { contextMenuHandlers, useMenuAnchor } from "../../../application/ui/menus/menu";
import { type FilteredChannelGroup, getCommunityCategories } from "../../../community/channels/channel-tree";
import { CategoryMenu } from "../../menus/category-menu";
import { askForChannel } from "../../menus/creating";
import { CollapsibleSection } from "../collapsible-section";
import { MoreButton } from "../more-button";
import type { PanelPlace } from "./place";

interface CategorySectionProps {
  group: FilteredChannelGroup;
  place: PanelPlace;
  children: ReactNode;
}

export function CategorySection({ group, place, children }: CategorySectionProps) {
  const { orgId, perms, show } = place;
  const { key, categoryId, collapsed, unreadChannels } = group;
  const menu = useMenuAnchor();
  const title = group.title ?? "Channels";
  const isOpenToMore = useAppState((state) =>
    getCommunityCategories(state, orgId).some(
      ({ id, canCreateChannels }) => id === categoryId && canCreateChannels,
    ),
  );
  const canCreate = categoryId ? isOpenToMore : perms.canCreateTop;
  const create = () => askForChannel(orgId, categoryId, show);
  const buttons = (
    <>
      {canCreate && (
        <button
          type="button"
          className="icon-button"
          aria-label={`Create a channel in ${title}`}
          title="Create channel"
          data-no-drag
          onClick={create}
        >
          <Plus size={16} aria-hidden />
        </button>
      )}
      <MoreButton of={title} menu={menu} />
    </>
  );
  const drag = categoryId
    ? { "data-drag": categoryId, "data-drag-kind": "category", "data-drag-into": "channel" }
    : {};
  return (
    <CollapsibleSection
      id={key}
      title={title}
      count={unreadChannels}
      menu={buttons}
      synced={{ workspaceId: orgId, collapsed }}
      peeks
      head={{ ...drag, ...contextMenuHandlers(menu.openAt) }}
    >
      <ul className="plain-list">{children}</ul>
      {menu.anchor && (
        <CategoryMenu
          group={group}
          title={title}
          place={place}
          menu={menu}
          onCreate={canCreate ? create : null}
        />
      )}
    </CollapsibleSection>
  );
}
