/** The signed-in frame: rail, sidebar with the user's own panel, and the main area. */
import { ChevronsUpDown, LogOut, UserPlus, Users } from "lucide-react";
import { useEffect } from "react";
import { useAccountActions } from "../application/account/account-actions";
import { BrandMark } from "../application/brand-mark";
import { dismissNotice } from "../application/engine/notices";
import { MascotArt } from "../application/mascot-art";
import { useRoute } from "../application/routes";
import { setReturningFlag } from "../application/splash";
import { useAppState, useEngine } from "../application/state/engine-context";
import { PopupMenu, useMenuAnchor } from "../application/ui/menu";
import { UserPhotoAvatar } from "../application/ui/user-photos";
import { useText } from "../i18n/text";
import { ConversationList } from "./conversation-list";
import { ConversationScreen } from "./screens";
import "./shell.css";

export function Shell() {
  const { conversationId } = useRoute();
  useEffect(() => setReturningFlag(true), []);
  return (
    <div className="shell">
      <nav className="shell-rail" aria-label="Vantro">
        <BrandMark size={40} />
      </nav>
      <aside className="shell-sidebar">
        <ConversationList />
        <UserPanel />
      </aside>
      {conversationId ? (
        <ConversationScreen key={conversationId} conversationId={conversationId} />
      ) : (
        <Welcome />
      )}
      <Notices />
    </div>
  );
}

function Welcome() {
  const text = useText();
  const name = useAppState((state) => state.me?.displayName ?? "");
  const hour = new Date().getHours();
  const greeting = text(hour < 12 ? "home_morning" : hour < 18 ? "home_afternoon" : "home_evening");
  return (
    <main className="shell-main">
      <MascotArt pose="all-set" size={180} />
      <h1>{text("home_greeting", { greeting, name })}</h1>
    </main>
  );
}

function UserPanel() {
  const me = useAppState((state) => state.me);
  const { add, open } = useAccountActions();
  const menu = useMenuAnchor();
  const photoRev = useAppState((state) => (state.me ? state.users[state.me.userId]?.photoRev : null));
  if (!me) return null;
  return (
    <>
      <button
        type="button"
        className="user-panel"
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <UserPhotoAvatar
          userId={me.userId}
          name={me.displayName}
          colorIndex={me.avatarColor}
          photoRev={photoRev}
          decorative
        />
        <span className="user-panel-name">
          <strong>{me.displayName}</strong>
          <small>@{me.username}</small>
        </span>
        <ChevronsUpDown size={16} aria-hidden />
      </button>
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          label="Account"
          onClose={menu.close}
          onDone={menu.close}
          entries={[
            { label: "Switch account", icon: <Users size={16} />, onSelect: () => open("switch") },
            { label: "Add account", icon: <UserPlus size={16} />, onSelect: add },
            "separator",
            { label: "Log out", icon: <LogOut size={16} />, danger: true, onSelect: () => open("logout") },
          ]}
        />
      )}
    </>
  );
}

function Notices() {
  const engine = useEngine();
  const notices = useAppState((state) => state.notices);
  return (
    <div className="notices">
      {notices.map(({ id, kind, text }) => (
        <div key={id} className={kind === "error" ? "banner error" : "banner"} role="status">
          <span>{text}</span>
          <button type="button" className="link-button" onClick={() => dismissNotice(engine, id)}>
            Dismiss
          </button>
        </div>
      ))}
    </div>
  );
}
