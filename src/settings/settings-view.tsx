/** The user's settings: the pages on one side, the chosen one on the other. A phone shows one of both. */
import { ArrowLeft, Bookmark, LogOut, Monitor, Smile, Users } from "lucide-react";
import { useRef, useState } from "react";
import { useOpenAccountActions } from "../application/account/account-actions";
import { openDesktopSettings } from "../application/navigation/desktop-settings";
import { navigateTo, type SettingsPage } from "../application/navigation/routes";
import type { ScreenProps } from "../application/navigation/screens";
import { useAppState } from "../application/state/engine-context";
import { useMediaQuery } from "../application/ui/media-query";
import { PHONE_LAYOUT_QUERY } from "../application/ui/viewport";
import { useText } from "../i18n/text";
import { UserAvatar } from "../people/look/user-avatar";
import { UserDisplayName } from "../people/look/user-name";
import { useProfileMenu } from "../people/me/profile-menu";
import { InstallButton } from "./install-button";
import { useIsStaff } from "./platform/staff";
import { type ListedSettings, SETTINGS_SEARCH_INDEX } from "./search/settings-index";
import { SettingsScope } from "./search/settings-scope";
import { matchesSettingsSearch } from "./search/settings-search";
import { SettingsSearchField } from "./search/settings-search-field";
import { groupPages, isOffered, type ListedPage, NavGroups, NavRow } from "./settings-nav";
import { pageText, USER_SETTINGS_PAGES } from "./settings-pages";
import { usePageTop } from "./use-page-top";
import "./settings-view.css";

/** Old addresses, whose pages have become a part of the profile, and the list that stands beside it. */
const PROFILE_PARTS: readonly SettingsPage[] = ["storage", "about", "you"];

export default function SettingsView({ route }: ScreenProps) {
  const text = useText();
  const asked = route.settingsPage;
  const key = PROFILE_PARTS.includes(asked) ? "profile" : asked;
  const { Page, ...page } = USER_SETTINGS_PAGES.find((row) => row.key === key) ?? USER_SETTINGS_PAGES[0];
  const isPhone = useMediaQuery(PHONE_LAYOUT_QUERY);
  const isList = asked === "you";
  const column = useRef<HTMLDivElement>(null);
  usePageTop(column, page.key);
  return (
    <section
      className={isList ? "settings-view lists" : "settings-view"}
      // A phone shows nothing beside it.
      role={isPhone ? "main" : undefined}
      aria-label={text("settings_title")}
    >
      <SettingsNav current={isList ? asked : page.key} />
      <div ref={column} className={page.isWide ? "settings-page wide scroll" : "settings-page scroll"}>
        <button
          type="button"
          className="button plain small settings-back"
          aria-label="Back to settings"
          onClick={() => navigateTo({ section: "settings", settingsPage: "you" })}
        >
          <ArrowLeft className="turns" size={16} aria-hidden />
          {text("nav_you")}
        </button>
        <SettingsScope page={page.key} />
        <Page key={page.key} title={pageText(text, page.label)} />
      </div>
    </section>
  );
}

/** Everything that can be set, as far as the search finds it. */
function useListedSettings(query: string): ListedPage<ListedSettings>[] {
  const text = useText();
  const features = useAppState(({ server }) => server?.features) ?? [];
  const isStaff = useIsStaff();
  const pages: ListedPage<ListedSettings>[] = USER_SETTINGS_PAGES.filter(
    (page) => isOffered(page, features) && (isStaff || !page.isForStaff),
  ).map((page) => ({ ...page, label: pageText(text, page.label), group: pageText(text, page.group) }));
  const desktop = {
    key: "desktop",
    label: text("desktop_desktop_settings"),
    group: text("settings_app_group"),
    Icon: Monitor,
  } as const;
  return [...pages, ...(window.vantroDesktop ? [desktop] : [])].flatMap((page) => {
    if (!matchesSettingsSearch(page.key, page.label, query)) return [];
    return [{ ...page, hint: query === "" ? undefined : SETTINGS_SEARCH_INDEX[page.key]?.description }];
  });
}

function SettingsNav({ current }: { current: SettingsPage }) {
  const text = useText();
  const openAccounts = useOpenAccountActions();
  const [query, setQuery] = useState("");
  const pages = useListedSettings(query);
  const open = (key: ListedSettings) => {
    if (key === "desktop") openDesktopSettings();
    else navigateTo({ section: "settings", settingsPage: key });
  };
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
        <InstallButton />
        <NavRow
          icon={<Bookmark size={18} aria-hidden />}
          label={text("top_saved")}
          onClick={() => navigateTo({ section: "later" })}
        />
      </div>
      <SettingsSearchField query={query} onQuery={setQuery} onEnter={() => pages[0] && open(pages[0].key)} />
      <NavGroups groups={groupPages(pages)} current={current} onOpen={open} />
      {pages.length === 0 && (
        <p className="faint settings-none" role="status">
          No settings found for “{query}”. Try a different word.
        </p>
      )}
      <hr />
      <NavRow
        icon={<Users size={18} aria-hidden />}
        label={text("me_switch_account")}
        onClick={() => openAccounts("switch")}
      />
      <NavRow
        icon={<LogOut size={18} aria-hidden />}
        label={text("me_log_out")}
        onClick={() => openAccounts("logout")}
      />
      <div className="settings-leave">
        <NavRow
          icon={<ArrowLeft className="turns" size={18} aria-hidden />}
          label={text("conv_back")}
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
