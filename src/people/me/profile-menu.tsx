/** The menu behind the user's own picture: how they appear, what waits for them, their accounts and the look. */
import {
  Bell,
  BellOff,
  Bookmark,
  CircleDot,
  LogOut,
  Settings,
  Smartphone,
  Smile,
  UserRound,
  Users,
} from "lucide-react";
import { useState } from "react";
import { useAccountActions } from "../../application/account/account-actions";
import { totalMentions } from "../../application/lists/conversation-lists";
import { navigateTo, type Route } from "../../application/navigation/routes";
import { hasScreen, hasSettingsPage } from "../../application/navigation/screens";
import { THEMES, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import type { AppState } from "../../application/state/app-state";
import { useAppState } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/lazy-dialog";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../application/ui/menu";
import { formatClockTime } from "../../i18n/dates";
import { useText } from "../../i18n/text";
import { UserAvatar } from "../look/user-avatar";
import { effectivePresenceMode, PRESENCE_MODE_TEXTS } from "../presence";
import { activeStatusText } from "./own-status";

const OWN_DIALOGS = {
  presence: lazyDialog(() => import("./presence-dialog")),
  status: lazyDialog(() => import("./status-dialog")),
  pause: lazyDialog(() => import("./pause-notifications-dialog")),
};

export function useProfileMenu() {
  const menu = useMenuAnchor();
  const [dialog, setDialog] = useState<keyof typeof OWN_DIALOGS | null>(null);
  const Dialog = dialog && OWN_DIALOGS[dialog];
  const ui = (
    <>
      {menu.anchor && (
        <ProfileMenu anchor={menu.anchor} point={menu.point} onClose={menu.close} onDialog={setDialog} />
      )}
      {Dialog && <Dialog onClose={() => setDialog(null)} />}
    </>
  );
  return { open: menu.open, openAt: menu.openAt, expanded: menu.anchor !== null, ui };
}

interface ProfileMenuProps {
  anchor: HTMLElement;
  point: ReturnType<typeof useMenuAnchor>["point"];
  onClose: () => void;
  onDialog: (dialog: keyof typeof OWN_DIALOGS) => void;
}

function ProfileMenu({ anchor, point, onClose, onDialog }: ProfileMenuProps) {
  const text = useText();
  const accounts = useAccountActions();
  const { theme } = usePreferences();
  const me = useAppState((state) => state.me);
  const features = useAppState((state) => state.server?.features) ?? [];
  const mentions = useAppState(totalMentions);
  if (!me) return null;
  const hasStatusEnd = features.includes("status-expiry");
  const status = hasStatusEnd ? activeStatusText(me) : me.statusText;
  const { notificationsPausedUntil: paused } = me;

  const entries: MenuEntry[] = [
    { custom: <OwnCard me={me} status={status} /> },
    { label: "Switch account", icon: <Users size={16} />, onSelect: () => accounts.open("switch") },
    { label: "Log out", icon: <LogOut size={16} />, danger: true, onSelect: () => accounts.open("logout") },
    "separator",
  ];
  if (features.includes("presence-modes")) {
    const mode = effectivePresenceMode(me.presenceMode, me.presenceUntil, Date.now());
    entries.push({
      label: `Presence: ${PRESENCE_MODE_TEXTS[mode].label}…`,
      icon: <CircleDot size={16} />,
      onSelect: () => onDialog("presence"),
    });
  }
  if (hasStatusEnd) {
    entries.push(
      {
        label: status ? "Change status…" : "Set a status…",
        icon: <Smile size={16} />,
        onSelect: () => onDialog("status"),
      },
      {
        label:
          paused && paused > Date.now()
            ? `Notifications paused until ${formatClockTime(paused)}…`
            : "Pause notifications…",
        icon: <BellOff size={16} />,
        onSelect: () => onDialog("pause"),
      },
      "separator",
    );
  }
  const places: MenuEntry[] = [];
  const addPlace = (label: string, icon: React.ReactNode, place: Partial<Route> & Pick<Route, "section">) => {
    const isBuilt = place.settingsPage ? hasSettingsPage(place.settingsPage) : hasScreen(place.section);
    if (isBuilt) places.push({ label, icon, onSelect: () => navigateTo(place) });
  };
  const activity = text("top_activity");
  addPlace(mentions > 0 ? `${activity} (${mentions})` : activity, <Bell size={16} />, {
    section: "activity",
  });
  addPlace(text("top_saved"), <Bookmark size={16} />, { section: "later" });
  addPlace("Profile", <UserRound size={16} />, { section: "settings", settingsPage: "profile" });
  addPlace("Devices", <Smartphone size={16} />, { section: "settings", settingsPage: "devices" });
  addPlace("Settings", <Settings size={16} />, { section: "settings" });
  if (places.length > 0) entries.push(...places, "separator");
  entries.push(
    { heading: "Theme" },
    ...THEMES.map((option) => ({
      label: text(`ap_${option}`),
      checked: option === theme,
      onSelect: () => updatePreferences({ theme: option, themeChosen: true }),
    })),
  );
  return (
    <PopupMenu
      anchor={anchor}
      point={point}
      label="Profile"
      entries={entries}
      onClose={onClose}
      onDone={onClose}
    />
  );
}

function OwnCard({ me, status }: { me: NonNullable<AppState["me"]>; status: string | null }) {
  return (
    <div className="user-panel-card">
      <OwnAvatar me={me} size={40} />
      <span className="two-lines">
        <strong dir="auto">{me.displayName}</strong>
        <small>@{me.username}</small>
        {status && <small dir="auto">{status}</small>}
      </span>
    </div>
  );
}

interface OwnAvatarProps {
  me: NonNullable<AppState["me"]>;
  size: number;
  /** With the dot that tells how the user appears. */
  presence?: string;
}

export function OwnAvatar({ me, size, presence }: OwnAvatarProps) {
  const photoRev = useAppState(({ users }) => users[me.userId]?.photoRev);
  return (
    <UserAvatar
      userId={me.userId}
      name={me.displayName}
      colorIndex={me.avatarColor}
      photoRev={photoRev}
      online={presence === undefined ? undefined : presence !== "offline"}
      presence={presence}
      size={size}
    />
  );
}

export function ProfileMenuButton() {
  const menu = useProfileMenu();
  const me = useAppState((state) => state.me);
  if (!me) return null;
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label="Your profile and settings"
        aria-haspopup="menu"
        aria-expanded={menu.expanded}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <OwnAvatar me={me} size={26} />
      </button>
      {menu.ui}
    </>
  );
}
