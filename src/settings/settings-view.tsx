/** The user's settings: the pages on one side, the chosen one on the other. A phone shows one of both. */
import { ArrowLeft, Bookmark, LogOut, Smile, Users } from "lucide-react";
import { useOpenAccountActions } from "../application/account/account-actions";
import { navigateTo, type SettingsPage } from "../application/navigation/routes";
import {
  BUILT_SETTINGS_PAGES,
  hasScreen,
  hasSettingsPage,
  type ScreenProps,
} from "../application/navigation/screens";
import { useAppState } from "../application/state/engine-context";
import { useText } from "../i18n/text";
import { UserAvatar } from "../people/look/user-avatar";
import { UserDisplayName } from "../people/look/user-name";
import { useProfileMenu } from "../people/me/profile-menu";
import { NavRow } from "./nav-row";
import { PAGE_GROUPS, SETTINGS_SCREENS } from "./settings-pages";
import "./settings-view.css";

/** Old addresses, whose pages have become a part of this one. */
const MOVED: readonly SettingsPage[] = ["storage", "about"];

export default function SettingsView({ route }: ScreenProps) {
  const text = useText();
  const asked = MOVED.includes(route.settingsPage) ? "profile" : route.settingsPage;
  const page = hasSettingsPage(asked) ? asked : BUILT_SETTINGS_PAGES[0];
  const Page = SETTINGS_SCREENS[page];
  return (
    <section className={asked === "you" ? "settings-view lists" : "settings-view"} aria-label="Settings">
      <SettingsNav current={asked === "you" ? asked : page} />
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
        <Page />
      </div>
    </section>
  );
}

function SettingsNav({ current }: { current: SettingsPage }) {
  const text = useText();
  const openAccounts = useOpenAccountActions();
  const features = useAppState(({ server }) => server?.features) ?? [];
  const groups = PAGE_GROUPS.map(({ title, pages }) => ({
    title,
    pages: pages.filter(
      ({ key, needs }) => hasSettingsPage(key) && (!needs || needs.some((one) => features.includes(one))),
    ),
  })).filter(({ pages }) => pages.length > 0);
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
        {hasScreen("later") && (
          <NavRow
            icon={<Bookmark size={18} aria-hidden />}
            label={text("top_saved")}
            onClick={() => navigateTo({ section: "later" })}
          />
        )}
      </div>
      {groups.map(({ title, pages }) => (
        // biome-ignore lint/a11y/useSemanticElements: these are no form fields
        <div key={title} role="group" aria-label={text(title)}>
          <h2 className="group-heading">{text(title)}</h2>
          {pages.map(({ key, label, Icon }) => (
            <NavRow
              key={key}
              icon={<Icon size={18} aria-hidden />}
              label={text(label)}
              isCurrent={key === current}
              onClick={() => navigateTo({ section: "settings", settingsPage: key })}
            />
          ))}
        </div>
      ))}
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
