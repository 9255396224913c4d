/** Above everything: where one is, the way to anything else, and what waits. */
import { Bookmark, Inbox, Menu, Search, Settings } from "lucide-react";
import type { ReactNode } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { laterBadgeCount } from "../../application/lists/conversation-lists";
import { navigateTo, type RouteSection } from "../../application/navigation/routes";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { usePreferences } from "../../application/preferences/prefs";
import {
  comboKeyLabels,
  isApplePlatform,
  shortcutCombo,
  spokenCombo,
} from "../../application/preferences/shortcuts";
import { useAppState } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { useText } from "../../i18n/text";
import { ProfileMenuButton } from "../../people/me/profile-menu";
import { mentionCount } from "../lists/shown-conversations";
import "./top-bar.css";

const SECTION_TITLES = {
  dms: "nav_messages",
  friends: "nav_messages",
  activity: "nav_activity",
  later: "top_saved",
  discover: "discover_title",
  settings: "settings_title",
} as const satisfies Partial<Record<RouteSection, string>>;

function titleKey(section: RouteSection) {
  return section in SECTION_TITLES ? SECTION_TITLES[section as keyof typeof SECTION_TITLES] : "nav_home";
}
const COMMUNITY_SECTIONS: readonly RouteSection[] = ["home", "workspace", "lobby"];

interface TopBarProps {
  section: RouteSection;
  community: Org | null;
  isDrawerOpen: boolean;
  onMenu: () => void;
  /** Has the room between the search field and the buttons. */
  children: ReactNode;
}

export function TopBar({ section, community, isDrawerOpen, onMenu, children }: TopBarProps) {
  const text = useText();
  const dialogs = useShellDialogs();
  const named = COMMUNITY_SECTIONS.includes(section) ? community?.name : undefined;
  return (
    <header className="top-bar">
      <button
        type="button"
        className="icon-button top-bar-menu"
        aria-label="Show conversations"
        aria-expanded={isDrawerOpen}
        onClick={onMenu}
      >
        <Menu size={18} aria-hidden />
      </button>
      <strong className="top-bar-title" dir="auto">
        {named ?? text(titleKey(section))}
      </strong>
      <SearchButton
        hint={named ? text("conv_search_in", { name: named }) : text("search_placeholder")}
        onClick={() => dialogs.open({ kind: "search" })}
      />
      {children}
      <ActivityButton isOpen={section === "activity"} />
      <LaterButton isOpen={section === "later"} />
      <button
        type="button"
        className="icon-button"
        aria-label={text("nav_settings")}
        onClick={() => navigateTo({ section: "settings", settingsPage: "notifications" })}
      >
        <Settings size={18} aria-hidden />
      </button>
      <ProfileMenuButton />
    </header>
  );
}

function SearchButton({ hint, onClick }: { hint: string; onClick: () => void }) {
  const combo = shortcutCombo(usePreferences().keybinds, "search");
  const keys = comboKeyLabels(combo).join(isApplePlatform() ? "" : " ");
  return (
    <button
      type="button"
      className="top-bar-search"
      aria-label={`Search Vantro: ${hint}`}
      aria-keyshortcuts={spokenCombo(combo)}
      onClick={onClick}
    >
      <Search size={14} aria-hidden />
      <span>{hint}</span>
      {keys && <kbd data-keys={keys} />}
    </button>
  );
}

function ActivityButton({ isOpen }: { isOpen: boolean }) {
  const text = useText();
  const mentions = useAppState(mentionCount);
  const counted = mentions === 1 ? text("top_activity_one") : text("top_activity_count", { n: mentions });
  const label = mentions > 0 ? counted : text("top_activity");
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      aria-current={isOpen ? "page" : undefined}
      onClick={() => navigateTo({ section: "activity" })}
    >
      <span className="marked-icon">
        <Inbox size={18} aria-hidden />
        <CountMark count={mentions} kind="mention" over="icon" />
      </span>
    </button>
  );
}

function LaterButton({ isOpen }: { isOpen: boolean }) {
  const text = useText();
  const due = useAppState(laterBadgeCount);
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={due > 0 ? text("top_saved_count", { n: due }) : text("top_saved")}
      aria-current={isOpen ? "page" : undefined}
      onClick={() => navigateTo({ section: "later" })}
    >
      <span className="marked-icon">
        <Bookmark size={18} aria-hidden />
        <CountMark count={due} over="icon" />
      </span>
    </button>
  );
}
