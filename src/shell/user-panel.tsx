/** The signed-in user at the foot of the sidebar: how they appear, and the way to their accounts and settings. */
import { ChevronsUpDown, LogOut, RotateCw, Settings, UserPlus, Users } from "lucide-react";
import type { CSSProperties } from "react";
import { useAccountActions } from "../application/account/account-actions";
import { navigateTo } from "../application/navigation/routes";
import { useAppState, useEngine } from "../application/state/engine-context";
import { contextMenuHandlers, type MenuGroup } from "../application/ui/menus/menu";
import { MenuButton } from "../application/ui/menus/menu-button";
import { useRedrawAt } from "../application/ui/redraw-at";
import { useText } from "../i18n/text";
import { UserDisplayName } from "../people/look/user-name";
import { useOwnBackdrop } from "../people/me/own-backdrop";
import { activeStatusText } from "../people/me/own-status";
import { OwnAvatar, useProfileMenu } from "../people/me/profile-menu";
import { effectivePresenceMode, PRESENCE_MODE_TEXTS, presenceText } from "../people/presence";
import { LOST_CONNECTION_TEXTS, useLostConnection } from "./lost-connection";
import { DeafenControl, MuteControl } from "./voice-controls";
import "./user-panel.css";

export function UserPanel() {
  const text = useText();
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  const lost = useLostConnection();
  const menu = useProfileMenu();
  const style = { "--user-panel-picture": useOwnBackdrop(engine.device.userId) } as CSSProperties;
  useRedrawAt(me?.presenceUntil);
  useRedrawAt(me?.statusExpiresAt);
  if (!me) return null;
  const mode = effectivePresenceMode(me.presenceMode, me.presenceUntil, Date.now());
  const status = lost
    ? LOST_CONNECTION_TEXTS[lost]
    : (activeStatusText(me) ??
      presenceText(text, SHOWN_PRESENCE[mode], null) ??
      PRESENCE_MODE_TEXTS[mode].label);
  return (
    <section
      className="user-panel"
      style={style}
      aria-label={text("nav_you")}
      {...contextMenuHandlers(menu.openAt)}
    >
      <div>
        <button
          type="button"
          className="user-panel-me"
          aria-label={`${me.displayName}: ${status}. Your profile and settings`}
          aria-haspopup="menu"
          aria-expanded={menu.expanded}
          onClick={(event) => menu.open(event.currentTarget)}
        >
          <OwnAvatar me={me} size={36} presence={lost ? undefined : SHOWN_PRESENCE[mode]} />
          <span className="two-lines">
            <strong dir="auto">
              <UserDisplayName userId={me.userId} name={me.displayName} hideBadge />
            </strong>{" "}
            <small className={lost ? "user-panel-warning" : undefined} dir="auto">
              {status}
            </small>
          </span>
        </button>
        {lost && (
          <button
            type="button"
            className="icon-button"
            aria-label="Reconnect now"
            title="Not connected. Messages you send wait and go out when the connection is back. Click to reconnect now."
            onClick={() => engine.socket.reconnectNow()}
          >
            <RotateCw size={16} aria-hidden />
          </button>
        )}
        <AccountsButton />
      </div>
      <div className="user-panel-controls">
        <MuteControl />
        <DeafenControl />
        <button
          type="button"
          className="icon-button"
          aria-label={text("nav_settings")}
          title={text("nav_settings")}
          onClick={() => navigateTo({ section: "settings", settingsPage: "account" })}
        >
          <Settings size={18} aria-hidden />
        </button>
      </div>
      {menu.ui}
    </section>
  );
}

const SHOWN_PRESENCE = { auto: "online", idle: "idle", dnd: "dnd", invisible: "offline" } as const;

function AccountsButton() {
  const { accounts, current, busy, switchTo, add, open } = useAccountActions();
  const entries: MenuGroup = [
    { heading: "Your accounts" },
    ...accounts.map(({ displayName, username, database }) => ({
      label: displayName,
      hint: `@${username}`,
      checked: database === current,
      disabled: busy,
      onSelect: () => switchTo(database),
    })),
    "separator",
    { label: "Add account", icon: UserPlus, disabled: busy, onSelect: add },
    { label: "Switch account", icon: Users, onSelect: () => open("switch") },
    "separator",
    { label: "Log out", icon: LogOut, danger: true, onSelect: () => open("logout") },
  ];
  return (
    <MenuButton label="Account options" title="Switch account or log out" entries={entries}>
      <ChevronsUpDown size={16} aria-hidden />
    </MenuButton>
  );
}
