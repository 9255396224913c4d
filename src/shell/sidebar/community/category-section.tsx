/** A category of channels, or the channels without one. */
import {
  ArrowDown,
  ArrowUp,
  Bell,
  BellOff,
  CheckCheck,
  ChevronsDownUp,
  Ellipsis,
  Pencil,
  Plus,
  Shield,
  Trash2,
} from "lucide-react";
import type { ReactNode } from "react";
import { markRead } from "../../../application/engine/reading/reading";
import { changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import { contextMenuHandlers, type MenuEntry, PopupMenu, useMenuAnchor } from "../../../application/ui/menu";
import {
  allJoinedMuted,
  type ChannelRow,
  channelsToToggleMute,
  type FilteredChannelGroup,
  getCommunityCategories,
  moveByOffset,
  unreadJoinedChannelIds,
} from "../../../community/channels/channel-tree";
import { CreateChannelDialog } from "../../../community/channels/create-channel-dialog";
import { PermissionsDialog } from "../../../community/permissions/overwrites-editor";
import { CollapsibleSection } from "../collapsible-section";
import { CategoryDialog, DeleteCategoryDialog } from "./category-dialogs";
import { CategoryNotificationsDialog } from "./category-notifications-dialog";
import { ChannelMuteDialog, muteForever, unmute } from "./channel-mute-dialog";
import type { PanelPlace } from "./place";

const ICON = 16;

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
  const category = useAppState((state) =>
    getCommunityCategories(state, orgId).find(({ id }) => id === categoryId),
  );
  const categories = useAppState((state) => getCommunityCategories(state, orgId));
  const canCreate = categoryId ? category?.canCreateChannels : perms.canCreateTop;
  const create = () =>
    show((onClose) => (
      <CreateChannelDialog
        orgId={orgId}
        categories={categories}
        categoryId={categoryId}
        canCreateTop={perms.canCreateTop}
        onClose={onClose}
      />
    ));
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
          <Plus size={ICON} aria-hidden />
        </button>
      )}
      <button
        type="button"
        className="icon-button"
        aria-label={`More for ${title}`}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        data-no-drag
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <Ellipsis size={ICON} aria-hidden />
      </button>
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
          canManage={Boolean(category?.canManage) && perms.canManageChannels}
          onCreate={canCreate ? create : null}
          anchor={menu.anchor}
          point={menu.point}
          onClose={menu.close}
        />
      )}
    </CollapsibleSection>
  );
}

interface CategoryMenuProps {
  group: FilteredChannelGroup;
  title: string;
  place: PanelPlace;
  canManage: boolean;
  onCreate: (() => void) | null;
  anchor: HTMLElement;
  point: ReturnType<typeof useMenuAnchor>["point"];
  onClose: () => void;
}

function CategoryMenu(props: CategoryMenuProps) {
  const { group, title, place, canManage, onCreate, anchor, point, onClose } = props;
  const { key, categoryId, channels, collapsed } = group;
  const { orgId, tree, show, saveLayout } = place;
  const engine = useEngine();
  const hasPreferences = useServerFeature("channel-preferences");
  const collapse = (groupKey: string, next: boolean) =>
    void changePreferences(engine, orgId, { op: "collapse", key: groupKey, collapsed: next });
  const muted = allJoinedMuted(channels);
  const toToggle = (next: boolean): ChannelRow[] => {
    const ids = channelsToToggleMute(channels, next);
    return channels.filter(({ id }) => ids.includes(id));
  };

  const entries: MenuEntry[] = [];
  const news = unreadJoinedChannelIds(channels);
  if (news.length > 0) {
    entries.push({
      label: "Mark as read",
      icon: <CheckCheck size={ICON} />,
      onSelect: () => void Promise.all(news.map((id) => markRead(engine, id))),
    });
  }
  entries.push(
    { label: collapsed ? "Expand" : "Collapse", onSelect: () => collapse(key, !collapsed) },
    {
      label: "Collapse all categories",
      icon: <ChevronsDownUp size={ICON} />,
      onSelect: () => {
        const folded = engine.state.get().nav[orgId]?.collapsed ?? [];
        for (const other of tree) if (!folded.includes(other.key)) collapse(other.key, true);
      },
    },
  );
  if (channels.some(({ joined }) => joined)) {
    const mute = () =>
      hasPreferences
        ? show((onClose) => (
            <ChannelMuteDialog
              title={group.title ?? "channels"}
              channels={toToggle(true)}
              onClose={onClose}
            />
          ))
        : muteForever(engine, toToggle(true));
    entries.push(
      muted
        ? {
            label: "Unmute category",
            icon: <Bell size={ICON} />,
            onSelect: () => unmute(engine, toToggle(false)),
          }
        : { label: "Mute category…", icon: <BellOff size={ICON} />, onSelect: mute },
    );
  }
  if (categoryId && hasPreferences) {
    entries.push({
      label: "Notification settings…",
      icon: <Bell size={ICON} />,
      onSelect: () =>
        show((onClose) => (
          <CategoryNotificationsDialog
            orgId={orgId}
            category={{ id: categoryId, name: title }}
            onClose={onClose}
          />
        )),
    });
  }
  if (onCreate) {
    entries.push("separator", {
      label: "Create channel…",
      icon: <Plus size={ICON} />,
      onSelect: onCreate,
    });
  }
  if (categoryId && canManage) {
    const order = tree.flatMap((other) => other.categoryId ?? []);
    const move = (offset: number) =>
      saveLayout({ categories: moveByOffset(order, categoryId, offset) }, "Couldn't move the category.");
    entries.push(
      {
        label: "Rename category…",
        icon: <Pencil size={ICON} />,
        onSelect: () =>
          show((onClose) => (
            <CategoryDialog orgId={orgId} category={{ id: categoryId, name: title }} onClose={onClose} />
          )),
      },
      {
        label: "Permissions…",
        icon: <Shield size={ICON} />,
        onSelect: () =>
          show((onClose) => (
            <PermissionsDialog
              title={title}
              orgId={orgId}
              target={{ type: "category", id: categoryId }}
              onClose={onClose}
            />
          )),
      },
    );
    if (categoryId !== order[0]) {
      entries.push({ label: "Move up", icon: <ArrowUp size={ICON} />, onSelect: () => move(-1) });
    }
    if (categoryId !== order.at(-1)) {
      entries.push({ label: "Move down", icon: <ArrowDown size={ICON} />, onSelect: () => move(1) });
    }
    entries.push("separator", {
      label: "Delete category…",
      icon: <Trash2 size={ICON} />,
      danger: true,
      onSelect: () =>
        show((onClose) => (
          <DeleteCategoryDialog orgId={orgId} category={{ id: categoryId, name: title }} onClose={onClose} />
        )),
    });
  }
  return (
    <PopupMenu
      anchor={anchor}
      point={point}
      label={title}
      entries={entries}
      onClose={onClose}
      onDone={onClose}
    />
  );
}
