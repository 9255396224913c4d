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
import { effectivePresenceMode, PRESENCE_MODE_KEYS } from "../people/presence";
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
    : (activeStatusText(me) ?? text(PRESENCE_MODE_KEYS[mode]));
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
  const text = useText();
  const { accounts, current, busy, switchTo, add, open } = useAccountActions();
  const entries: MenuGroup = [
    { heading: text("me_accounts") },
    ...accounts.map(({ displayName, username, database }) => ({
      label: displayName,
      hint: `@${username}`,
      checked: database === current,
      disabled: busy,
      onSelect: () => switchTo(database),
    })),
    "separator",
    { label: text("me_add_account"), icon: UserPlus, disabled: busy, onSelect: add },
    { label: text("me_switch_account"), icon: Users, onSelect: () => open("switch") },
    "separator",
    { label: text("me_log_out"), icon: LogOut, danger: true, onSelect: () => open("logout") },
  ];
  return (
    <MenuButton label={text("me_account_options")} title={text("me_account_options_sub")} entries={entries}>
      <ChevronsUpDown size={16} aria-hidden />
    </MenuButton>
  );
}
