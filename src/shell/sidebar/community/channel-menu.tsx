/** What can be done with a channel from its row. */
import {
  Archive,
  ArchiveRestore,
  ArrowDown,
  ArrowUp,
  Bell,
  BellOff,
  CheckCheck,
  Copy,
  Eye,
  EyeOff,
  FolderInput,
  Pencil,
  Shield,
  Star,
  StarOff,
  Trash2,
} from "lucide-react";
import { markRead } from "../../../application/engine/reading/reading";
import { usePreferences } from "../../../application/preferences/prefs";
import { conversationPlacement } from "../../../application/preferences/workspace-prefs";
import { arrange, changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import { errorMessageOr } from "../../../application/readable-error";
import type { Conversation } from "../../../application/records/conversations";
import type { AppState } from "../../../application/state/app-state";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import type { MenuEntry } from "../../../application/ui/menu";
import {
  type ChannelRow,
  categoryPositions,
  hasUnreadOrMentions,
  moveByOffset,
} from "../../../community/channels/channel-tree";
import { updateChannel } from "../../../community/channels/channels-api";
import { DeleteChannelDialog } from "../../../community/channels/delete-channel-dialog";
import { EditChannelDialog } from "../../../community/channels/edit-channel-dialog";
import { MoveChannelDialog } from "../../../community/channels/move-channel-dialog";
import { PermissionsDialog } from "../../../community/permissions/overwrites-editor";
import { ChannelMuteDialog } from "./channel-mute-dialog";
import { copyText } from "./copy-text";
import type { PanelPlace } from "./place";

const ICON = 16;

/** The full record, also of a channel that the user isn't in. */
function findChannel(
  { conversations, communities }: AppState,
  orgId: string,
  id: string,
): Conversation | undefined {
  return conversations[id] ?? communities[orgId]?.channels.find((channel) => channel.id === id);
}

export function useChannelMenuEntries(row: ChannelRow, place: PanelPlace): MenuEntry[] {
  const engine = useEngine();
  const { orgId, tree, perms, show, saveLayout } = place;
  const { id, name, joined, muted, categoryId, canManage, archived } = row;
  const prefs = useAppState(({ nav }) => nav[orgId]);
  const channel = useAppState((state) => findChannel(state, orgId, id));
  const { builderMode } = usePreferences();
  const canHide = useServerFeature("channel-preferences");
  const canDelete = useServerFeature("channel-delete");

  const starred = conversationPlacement(prefs, id).starred;
  const hidden = prefs?.hidden?.includes(id) ?? false;
  const ids =
    tree.find((group) => group.categoryId === (categoryId || null))?.channels.map((one) => one.id) ?? [];
  const move = (offset: number) =>
    saveLayout(
      { channels: categoryPositions(categoryId, moveByOffset(ids, id, offset)) },
      "Couldn't move the channel.",
    );
  const setArchived = async (next: boolean) => {
    try {
      await updateChannel(engine, id, { archived: next });
      if (next) engine.notice("info", `#${name} is archived. You can restore it in "Browse channels".`);
    } catch (error) {
      engine.notice("error", errorMessageOr(error, "Couldn't change the channel."));
    }
  };

  const entries: MenuEntry[] = [];
  if (joined && hasUnreadOrMentions(row)) {
    entries.push({
      label: "Mark as read",
      icon: <CheckCheck size={ICON} />,
      onSelect: () => void markRead(engine, id),
    });
  }
  if (joined) {
    const star = { op: "place", conversationId: id, sectionId: null } as const;
    entries.push(
      starred
        ? {
            label: "Remove from Starred",
            icon: <StarOff size={ICON} />,
            onSelect: () => void arrange(engine, id, { ...star, starred: false }),
          }
        : {
            label: "Star",
            icon: <Star size={ICON} />,
            onSelect: () => void arrange(engine, id, { ...star, starred: true }),
          },
      muted
        ? {
            label: "Unmute channel",
            icon: <Bell size={ICON} />,
            onSelect: () =>
              void arrange(engine, id, { op: "notify", conversationId: id, level: "all", categoryId }),
          }
        : {
            label: "Mute channel…",
            icon: <BellOff size={ICON} />,
            onSelect: () =>
              show((onClose) => <ChannelMuteDialog title={`#${name}`} channels={[row]} onClose={onClose} />),
          },
    );
  }
  if (canHide) {
    entries.push({
      label: hidden ? "Show in channel list" : "Hide from channel list",
      icon: hidden ? <Eye size={ICON} /> : <EyeOff size={ICON} />,
      onSelect: () =>
        void changePreferences(engine, orgId, { op: "hide", conversationId: id, hidden: !hidden }),
    });
  }
  entries.push({
    label: "Copy name",
    icon: <Copy size={ICON} />,
    onSelect: () => void copyText(engine, name, "Channel name copied."),
  });
  if (builderMode) {
    entries.push({
      label: "Copy channel ID",
      icon: <Copy size={ICON} />,
      onSelect: () => void copyText(engine, id, "Channel ID copied."),
    });
  }
  if (canManage && channel) {
    if (!archived) {
      entries.push("separator", {
        label: "Edit channel…",
        icon: <Pencil size={ICON} />,
        onSelect: () => show((onClose) => <EditChannelDialog channel={channel} onClose={onClose} />),
      });
    }
    entries.push({
      label: "Permissions…",
      icon: <Shield size={ICON} />,
      onSelect: () =>
        show((onClose) => (
          <PermissionsDialog
            title={`#${name}`}
            orgId={orgId}
            target={{ type: "channel", id }}
            onClose={onClose}
          />
        )),
    });
  }
  if (perms.canManageChannels) {
    const categories = tree.flatMap((group) =>
      group.categoryId === null ? [] : { id: group.categoryId, name: group.title ?? "" },
    );
    const siblingsOf = (target: string | null) =>
      tree.find((group) => group.categoryId === target)?.channels.map((one) => one.id) ?? [];
    entries.push("separator", {
      label: "Move to…",
      icon: <FolderInput size={ICON} />,
      onSelect: () =>
        show((onClose) => (
          <MoveChannelDialog
            orgId={orgId}
            channel={row}
            categories={categories}
            siblingsOf={siblingsOf}
            onClose={onClose}
          />
        )),
    });
    if (id !== ids[0])
      entries.push({ label: "Move up", icon: <ArrowUp size={ICON} />, onSelect: () => move(-1) });
    if (id !== ids.at(-1)) {
      entries.push({ label: "Move down", icon: <ArrowDown size={ICON} />, onSelect: () => move(1) });
    }
  }
  if (canManage) {
    entries.push("separator", {
      label: archived ? "Restore channel" : "Archive channel",
      icon: archived ? <ArchiveRestore size={ICON} /> : <Archive size={ICON} />,
      onSelect: () => void setArchived(!archived),
    });
    if (canDelete) {
      entries.push("separator", {
        label: "Delete channel…",
        icon: <Trash2 size={ICON} />,
        danger: true,
        onSelect: () =>
          show((onClose) => <DeleteChannelDialog orgId={orgId} channel={row} onClose={onClose} />),
      });
    }
  }
  return entries;
}
