/** What can be done with a community, from its name, its place in the rail and the empty space of its list. */
import {
  ArrowUpDown,
  Bell,
  BellOff,
  CheckCheck,
  Copy,
  EyeOff,
  FolderPlus,
  ListFilter,
  Lock,
  LockOpen,
  LogIn,
  LogOut,
  Plus,
  Settings,
  Shield,
  UserPlus,
} from "lucide-react";
import type { Engine } from "../../../application/engine/engine";
import { markRead } from "../../../application/engine/reading/reading";
import { communityUnreadChannelIds } from "../../../application/lists/conversation-lists";
import { navigateTo } from "../../../application/navigation/routes";
import { hasScreen, hasSettingsPage } from "../../../application/navigation/screens";
import { useShellDialogs } from "../../../application/navigation/shell-dialogs";
import { updatePreferences, usePreferences } from "../../../application/preferences/prefs";
import {
  communityMutedUntil,
  communityNotifyLevel,
  everyoneMentionsAllowed,
  MUTE_FOREVER,
  NOTIFY_LEVELS,
  type WorkspacePrefs,
} from "../../../application/preferences/workspace-prefs";
import { changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import type { Org } from "../../../application/records/conversations";
import { shallowEqual, useAppState, useEngine } from "../../../application/state/engine-context";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../../application/ui/menu";
import { getCommunityCategories } from "../../../community/channels/channel-tree";
import { CreateChannelDialog } from "../../../community/channels/create-channel-dialog";
import { MUTE_DURATIONS } from "../../../community/channels/waits";
import { MENU_LOCK_DURATIONS, pauseOrLockCommunity } from "../../../community/moderation/safety";
import { useOrgDetail } from "../../../community/permissions/access";
import { formatClockTime, formatDayLabel, isSameDay } from "../../../i18n/dates";
import { type DrawDialog, useOwnDialog } from "../../own-dialog";
import ArrangeCommunitiesDialog from "../../rail/arrange-communities-dialog";
import { toggleCollapsedHere } from "../collapsible-section";
import { hideMutedKey, UNREAD_ONLY_KEY, useListFilters } from "../list-filters";
import { CategoryDialog } from "./category-dialogs";
import { CommunityNotificationsDialog } from "./community-notifications-dialog";
import { copyText } from "./copy-text";
import { LeaveCommunityDialog } from "./leave-community-dialog";
import { NOTIFY_LEVEL_LABELS } from "./notify-levels";

const ICON = 16;

export function useCommunityMenu(org: Org | null) {
  const menu = useMenuAnchor();
  const dialog = useOwnDialog();
  const ui = (
    <>
      {menu.anchor && org && (
        <CommunityMenu
          org={org}
          show={dialog.show}
          anchor={menu.anchor}
          point={menu.point}
          onClose={menu.close}
        />
      )}
      {dialog.ui}
    </>
  );
  return {
    anchor: menu.anchor,
    point: menu.point,
    open: menu.open,
    openAt: menu.openAt,
    close: menu.close,
    ui,
  };
}

interface CommunityMenuProps {
  org: Org;
  show: (draw: DrawDialog) => void;
  anchor: HTMLElement;
  point: ReturnType<typeof useMenuAnchor>["point"];
  onClose: () => void;
}

function CommunityMenu({ org, show, anchor, point, onClose }: CommunityMenuProps) {
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const { perms } = useOrgDetail(org.id);
  const { builderMode } = usePreferences();
  const filters = useListFilters(org.id);
  const features = useAppState(({ server }) => server?.features) ?? [];
  const prefs = useAppState(({ nav }) => nav[org.id]);
  const unread = useAppState((state) => communityUnreadChannelIds(state, org.id), shallowEqual);
  const hasOthers = useAppState(({ orgs }) => orgs.length > 1);
  const { id: orgId, name } = org;

  const entries: MenuEntry[] = [
    {
      label: "Mark as read",
      icon: <CheckCheck size={ICON} />,
      disabled: unread.length === 0,
      onSelect: () => void Promise.all(unread.map((id) => markRead(engine, id))),
    },
    "separator",
  ];
  if (perms.canInvite && dialogs.has("addMembers")) {
    entries.push({
      label: "Invite people",
      icon: <UserPlus size={ICON} />,
      onSelect: () => dialogs.open({ kind: "addMembers", orgId }),
    });
  }
  if (hasScreen("workspace")) {
    entries.push({
      label: "Community settings",
      icon: <Settings size={ICON} />,
      onSelect: () => {
        updatePreferences({ orgId });
        navigateTo({ section: "workspace" });
      },
    });
  }
  if (perms.canCreateChannels) {
    entries.push({
      label: "Create channel",
      icon: <Plus size={ICON} />,
      onSelect: () =>
        show((close) => (
          <CreateChannelDialog
            orgId={orgId}
            categories={getCommunityCategories(engine.state.get(), orgId)}
            canCreateTop={perms.canCreateTop}
            onClose={close}
          />
        )),
    });
  }
  if (perms.canCreateTop) {
    entries.push({
      label: "Create category",
      icon: <FolderPlus size={ICON} />,
      onSelect: () => show((close) => <CategoryDialog orgId={orgId} onClose={close} />),
    });
  }
  const hasLock = features.includes("community-safety");
  if ((hasLock || features.includes("security-actions")) && (perms.canManageOrg || perms.canBan)) {
    entries.push(lockMenuEntry(engine, org, hasLock));
  }
  if (features.includes("community-preferences")) {
    const more = () =>
      show((close) => <CommunityNotificationsDialog orgId={orgId} name={name} onClose={close} />);
    entries.push(muteEntry(engine, orgId, prefs), notificationsEntry(engine, orgId, prefs, more));
  }
  entries.push(
    "separator",
    {
      label: "Hide muted channels",
      icon: <EyeOff size={ICON} />,
      toggle: true,
      checked: filters.hideMuted,
      onSelect: () => toggleCollapsedHere(hideMutedKey(orgId)),
    },
    {
      label: "Show only unread",
      icon: <ListFilter size={ICON} />,
      toggle: true,
      checked: filters.unreadOnly,
      onSelect: () => toggleCollapsedHere(UNREAD_ONLY_KEY),
    },
  );
  if (hasSettingsPage("security")) {
    entries.push({
      label: "Privacy settings",
      icon: <Shield size={ICON} />,
      onSelect: () => navigateTo({ section: "settings", settingsPage: "security" }),
    });
  }
  if (hasOthers && features.includes("community-preferences")) {
    entries.push({
      label: "Arrange communities…",
      icon: <ArrowUpDown size={ICON} />,
      onSelect: () => show((close) => <ArrangeCommunitiesDialog onClose={close} />),
    });
  }
  if (dialogs.has("joinWorkspace")) {
    entries.push({
      label: "Join another with a code",
      icon: <LogIn size={ICON} />,
      onSelect: () => dialogs.open({ kind: "joinWorkspace" }),
    });
  }
  entries.push({
    label: "Copy community name",
    icon: <Copy size={ICON} />,
    onSelect: () => void copyText(engine, name, "Community name copied."),
  });
  if (builderMode) {
    entries.push({
      label: "Copy community ID",
      icon: <Copy size={ICON} />,
      onSelect: () => void copyText(engine, orgId, "Community ID copied."),
    });
  }
  if (org.myRole !== "OWNER") {
    entries.push("separator", {
      label: "Leave community",
      icon: <LogOut size={ICON} />,
      danger: true,
      onSelect: () => show((close) => <LeaveCommunityDialog orgId={orgId} name={name} onClose={close} />),
    });
  }
  return (
    <PopupMenu
      anchor={anchor}
      point={point}
      label={name}
      entries={entries}
      onClose={onClose}
      onDone={onClose}
    />
  );
}

function lockMenuEntry(engine: Engine, org: Org, isLock: boolean): MenuEntry {
  const until = (isLock ? org.lockedUntil : org.invitesPausedUntil) ?? 0;
  const change = (choice: Parameters<typeof pauseOrLockCommunity>[2]) => {
    const failed = `Couldn't ${choice ? "lock" : "unlock"} the community. Try again.`;
    pauseOrLockCommunity(engine, org.id, choice, isLock).catch(() => engine.notice("error", failed));
  };
  if (until > Date.now()) {
    return {
      label: "Unlock community",
      hint: `Locked until ${formatEnd(until)}`,
      icon: <LockOpen size={ICON} />,
      onSelect: () => change(null),
    };
  }
  const meaning = isLock ? "Nobody new can join and only moderators can chat." : "Nobody new can join.";
  return {
    label: "Lock community",
    icon: <Lock size={ICON} />,
    submenu: [
      { heading: `Lock for how long? ${meaning}` },
      ...MENU_LOCK_DURATIONS.map((choice) => ({ label: choice.label, onSelect: () => change(choice) })),
      "separator",
      { label: "Cancel" },
    ],
  };
}

function muteEntry(engine: Engine, orgId: string, prefs: WorkspacePrefs | undefined): MenuEntry {
  const muteUntil = (mutedUntil: number | null) =>
    void changePreferences(engine, orgId, { op: "community", mutedUntil });
  const end = communityMutedUntil(prefs);
  if (end !== null) {
    return {
      label: "Unmute community",
      hint: end === MUTE_FOREVER ? undefined : `Until ${formatEnd(end)}`,
      icon: <Bell size={ICON} />,
      onSelect: () => muteUntil(null),
    };
  }
  return {
    label: "Mute community",
    icon: <BellOff size={ICON} />,
    submenu: MUTE_DURATIONS.map(({ label, ms }) => ({
      label,
      onSelect: () => muteUntil(ms === null ? MUTE_FOREVER : Date.now() + ms),
    })),
  };
}

function notificationsEntry(
  engine: Engine,
  orgId: string,
  prefs: WorkspacePrefs | undefined,
  onMore: () => void,
): MenuEntry {
  const chosen = prefs?.community?.level ?? "all";
  const ignoresEveryone = !everyoneMentionsAllowed(prefs);
  return {
    label: "Notification settings",
    hint: NOTIFY_LEVEL_LABELS[communityNotifyLevel(prefs)],
    icon: <Bell size={ICON} />,
    submenu: [
      ...NOTIFY_LEVELS.map((level) => ({
        label: NOTIFY_LEVEL_LABELS[level],
        checked: level === chosen,
        onSelect: () => void changePreferences(engine, orgId, { op: "community", level }),
      })),
      "separator",
      {
        label: "Ignore @everyone",
        toggle: true,
        checked: ignoresEveryone,
        onSelect: () =>
          void changePreferences(engine, orgId, { op: "community", suppressEveryone: !ignoresEveryone }),
      },
      { label: "More settings…", onSelect: onMore },
    ],
  };
}

function formatEnd(time: number): string {
  const clock = formatClockTime(time);
  return isSameDay(time, Date.now()) ? clock : `${formatDayLabel(time)}, ${clock}`;
}
