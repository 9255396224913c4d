/** The user's settings: the pages on one side, the chosen one on the other. A phone shows one of both. */
import { ArrowLeft, Bookmark, LogOut, Smile, Users } from "lucide-react";
import { useOpenAccountActions } from "../application/account/account-actions";
import { navigateTo, type SettingsPage } from "../application/navigation/routes";
import type { ScreenProps } from "../application/navigation/screens";
import { useAppState } from "../application/state/engine-context";
import { useText } from "../i18n/text";
import { UserAvatar } from "../people/look/user-avatar";
import { UserDisplayName } from "../people/look/user-name";
import { useProfileMenu } from "../people/me/profile-menu";
import { groupPages, isOffered, NavGroups, NavRow } from "./settings-nav";
import { USER_SETTINGS_PAGES } from "./settings-pages";
import "./settings-view.css";

/** Old addresses, whose pages have become a part of the profile, and the list that stands beside it. */
const PROFILE_PARTS: readonly SettingsPage[] = ["storage", "about", "you"];

export default function SettingsView({ route }: ScreenProps) {
  const text = useText();
  const asked = route.settingsPage;
  const key = PROFILE_PARTS.includes(asked) ? "profile" : asked;
  const { Page, ...page } = USER_SETTINGS_PAGES.find((row) => row.key === key) ?? USER_SETTINGS_PAGES[0];
  const isList = asked === "you";
  return (
    <section className={isList ? "settings-view lists" : "settings-view"} aria-label="Settings">
      <SettingsNav current={isList ? asked : page.key} />
      <div className="settings-page scroll">
        <button
          type="button"
          className="button plain small settings-back"
          aria-label="Back to settings"
          onClick={() => navigateTo({ section: "settings", settingsPage: "you" })}
        >
          <ArrowLeft className="turns" size={16} aria-hidden />
          {text("nav_you")}
        </button>
        <Page key={page.key} title={text(page.label)} />
      </div>
    </section>
  );
}

function SettingsNav({ current }: { current: SettingsPage }) {
  const text = useText();
  const openAccounts = useOpenAccountActions();
  const features = useAppState(({ server }) => server?.features) ?? [];
  const pages = USER_SETTINGS_PAGES.filter((page) => isOffered(page, features)).map((page) => ({
    ...page,
    label: text(page.label),
    group: text(page.group),
  }));
  return (
    <nav className="settings-nav scroll" aria-label="Settings pages">
      <div className="settings-brand">
        <img src="/pipkin-96.webp" width={28} height={28} alt="" />
        <span className="two-lines">
          <strong>Vantro</strong>
          <small>Your space, your way</small>
        </span>
      </div>
      <div className="settings-you">
        <h1>{text("settings_title")}</h1>
        <YouCard />
        <NavRow
          icon={<Bookmark size={18} aria-hidden />}
          label={text("top_saved")}
          onClick={() => navigateTo({ section: "later" })}
        />
      </div>
      <NavGroups
        groups={groupPages(pages)}
        current={current}
        onOpen={(settingsPage) => navigateTo({ section: "settings", settingsPage })}
      />
      <hr />
      <NavRow
        icon={<Users size={18} aria-hidden />}
        label="Switch account"
        onClick={() => openAccounts("switch")}
      />
      <NavRow
        icon={<LogOut size={18} aria-hidden />}
        label="Log out"
        onClick={() => openAccounts("logout")}
      />
      <div className="settings-leave">
        <NavRow
          icon={<ArrowLeft className="turns" size={18} aria-hidden />}
          label="Back to conversations"
          onClick={() => navigateTo({ section: "home" })}
        />
      </div>
    </nav>
  );
}

function YouCard() {
  const menu = useProfileMenu();
  const me = useAppState((state) => state.me);
  const photoRev = useAppState(({ users }) => (me ? users[me.userId]?.photoRev : null));
  const isOnline = useAppState(({ connection }) => connection === "online");
  if (!me) return null;
  const { userId, displayName, username, avatarColor } = me;
  return (
    <div className="settings-you-card">
      <button
        type="button"
        className="person-row"
        aria-label={`${displayName}, your profile`}
        onClick={() => navigateTo({ section: "settings", settingsPage: "profile" })}
      >
        <UserAvatar
          userId={userId}
          name={displayName}
          colorIndex={avatarColor}
          photoRev={photoRev}
          online={isOnline}
          size={56}
        />
        <span className="two-lines">
          <strong dir="auto">
            <UserDisplayName userId={userId} name={displayName} withMarks />
          </strong>
          <small>@{username}</small>
        </span>
      </button>
      <button
        type="button"
        className="button secondary small"
        aria-haspopup="menu"
        aria-expanded={menu.expanded}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <Smile size={16} aria-hidden /> Status
      </button>
      {menu.ui}
    </div>
  );
}
