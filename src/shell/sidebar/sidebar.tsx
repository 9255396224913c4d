/** What the user can open: their people, or the channels of the selected community. */
import { PenSquare, Search } from "lucide-react";
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from "react";
import type { Org } from "../../application/records/conversations";
import type { RouteSection } from "../../application/routes";
import { type ShellDialog, useShellDialogs } from "../../application/shell-dialogs";
import { useAppState, useCommunityChannelsEnabled } from "../../application/state/engine-context";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../application/ui/menu";
import { SkeletonRows } from "../../application/ui/skeleton";
import { computeAccentStyle } from "../../community/accent";
import { useText } from "../../i18n/text";
import { useCommunityThemes } from "../community-themes";
import { ChannelPanel } from "./community/channel-panel";
import { CommunitySwitch, CommunityTop } from "./community/community-head";
import { useCommunityMenu } from "./community/community-menu";
import { ArchivedConversations, DirectMessageHub, DirectMessageList } from "./direct-messages";
import { useListFilters } from "./list-filters";
import { OwnSections } from "./own-sections";
import { keepScrollPosition, scrollPositionOf } from "./scroll-positions";
import "./sidebar.css";

interface SidebarProps {
  community: Org | null;
  section: RouteSection;
  isPhone: boolean;
}

export function Sidebar({ community, section, isPhone }: SidebarProps) {
  const isDirect = section === "dms" || section === "friends" || !community;
  return isDirect ? (
    <PeopleSidebar section={section} isPhone={isPhone} />
  ) : (
    <CommunitySidebar key={community.id} org={community} section={section} isPhone={isPhone} />
  );
}

function useIsLoading(): boolean {
  return useAppState(({ synced, conversations }) => !synced && Object.keys(conversations).length === 0);
}

function PeopleSidebar({ section, isPhone }: Pick<SidebarProps, "section" | "isPhone">) {
  const text = useText();
  const dialogs = useShellDialogs();
  const menu = useMenuAnchor();
  const isLoading = useIsLoading();
  const entries: MenuEntry[] = [];
  if (dialogs.has("new")) {
    entries.push({ label: text("side_new_message"), onSelect: () => dialogs.open({ kind: "new" }) });
  }
  if (dialogs.has("newGroup")) {
    entries.push({ label: "New group", onSelect: () => dialogs.open({ kind: "newGroup" }) });
  }
  return (
    <div className="sidebar">
      <header className="sidebar-head">
        <strong>{text("side_direct_messages")}</strong>
        {isPhone && <PhoneButtons isDirect />}
      </header>
      <ScrolledList place="dms" onMenu={menu.openAt}>
        {isLoading ? (
          <SkeletonRows count={8} />
        ) : (
          <>
            <DirectMessageHub section={section} />
            <DirectMessageList />
            <ArchivedConversations />
          </>
        )}
      </ScrolledList>
      {menu.anchor && entries.length > 0 && (
        <PopupMenu
          anchor={menu.anchor}
          point={menu.point}
          label={text("side_direct_messages")}
          entries={entries}
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
    </div>
  );
}

interface CommunitySidebarProps extends Pick<SidebarProps, "section" | "isPhone"> {
  org: Org;
}

function CommunitySidebar({ org, section, isPhone }: CommunitySidebarProps) {
  const menu = useCommunityMenu(org);
  const themes = useCommunityThemes();
  const hasChannels = useCommunityChannelsEnabled();
  const isLoading = useIsLoading();
  const { unreadOnly } = useListFilters(org.id);
  const accent = themes.on ? computeAccentStyle(org.accent) : {};
  return (
    <div
      className={Object.keys(accent).length > 0 ? "sidebar c-accent" : "sidebar"}
      style={accent as CSSProperties}
    >
      <header className="sidebar-head">
        <CommunitySwitch org={org} menu={menu} />
        {isPhone && <PhoneButtons />}
      </header>
      <ScrolledList place={org.id} onMenu={menu.openAt}>
        <CommunityTop org={org} section={section} hasLook={themes.on} />
        {isLoading ? (
          <SkeletonRows count={8} />
        ) : (
          <>
            <OwnSections orgId={org.id} unreadOnly={unreadOnly} />
            {hasChannels && <ChannelPanel orgId={org.id} />}
          </>
        )}
      </ScrolledList>
      {menu.ui}
    </div>
  );
}

/** On a phone there is no bar above the lists. */
function PhoneButtons({ isDirect = false }: { isDirect?: boolean }) {
  const text = useText();
  const dialogs = useShellDialogs();
  const button = (dialog: ShellDialog, label: string, icon: ReactNode) =>
    dialogs.has(dialog.kind) && (
      <button type="button" className="icon-button" aria-label={label} onClick={() => dialogs.open(dialog)}>
        {icon}
      </button>
    );
  return (
    <>
      {button({ kind: "search" }, "Search Vantro", <Search size={18} aria-hidden />)}
      {isDirect && button({ kind: "new" }, text("side_new_message"), <PenSquare size={18} aria-hidden />)}
    </>
  );
}

const OWN_MENU = "a, button, input, textarea, summary, .list-row, .group-heading, [contenteditable]";

interface ScrolledListProps {
  place: string;
  /** For the empty space. */
  onMenu: ReturnType<typeof useMenuAnchor>["openAt"];
  children: ReactNode;
}

/** Comes back to where it was scrolled, for each place of its own. */
function ScrolledList({ place, onMenu, children }: ScrolledListProps) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = scrollPositionOf(place);
  }, [place]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the same menu opens from the head
    <div
      ref={list}
      className="sidebar-list scroll"
      onScroll={(event) => keepScrollPosition(place, event.currentTarget.scrollTop)}
      onContextMenu={(event) => {
        if (event.defaultPrevented || !(event.target instanceof Element)) return;
        if (event.target.closest(OWN_MENU) || !event.currentTarget.contains(event.target)) return;
        event.preventDefault();
        onMenu(event.currentTarget, event);
      }}
    >
      {children}
    </div>
  );
}
