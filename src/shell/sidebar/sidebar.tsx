/** What the user can open: their people, or the channels of the selected community. */
import { Compass, LogIn, PenSquare, Plus, Search } from "lucide-react";
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { type RouteSection, routePath } from "../../application/navigation/routes";
import { type ShellDialog, useShellDialogs } from "../../application/navigation/shell-dialogs";
import { useCommunityThemes } from "../../application/preferences/community-themes";
import { useAppState, useCommunityChannelsEnabled } from "../../application/state/engine-context";
import { AnchoredMenu, useMenuAnchor } from "../../application/ui/menus/menu";
import { SkeletonRows } from "../../application/ui/skeleton";
import { accentTintStyle, computeAccentStyle } from "../../community/look/accent";
import { useText } from "../../i18n/text";
import { useCommunityMenu } from "../menus/community-menu";
import { useShownRoute } from "../shown-route";
import { ChannelPanel } from "./community/channel-panel";
import { CommunitySwitch, CommunityTop } from "./community/community-head";
import { ArchivedConversations, DialogRow, DirectMessageHub, DirectMessageList } from "./direct-messages";
import { useListFilters } from "./list-filters";
import { OwnSections } from "./own-sections";
import { keepScrollPosition, scrollPositionOf } from "./scroll-positions";
import { WorkspaceLists } from "./workspace/workspace-lists";
import { WorkspaceSwitch } from "./workspace/workspace-switch";
import "./sidebar.css";

interface SidebarProps {
  community: Org | null;
  section: RouteSection;
  isPhone: boolean;
}

export function Sidebar({ community, section, isPhone }: SidebarProps) {
  const server = useAppState((state) => state.server);
  const hasChannels = useCommunityChannelsEnabled();
  /** Nothing is known of the service yet: most have categories, so the list waits in their shape. */
  const isPlain = server !== null && !hasChannels;
  if (section === "discover") return <DiscoverSidebar isPhone={isPhone} />;
  if (section === "dms" || section === "friends" || (!community && !isPlain)) {
    return <PeopleSidebar section={section} isPhone={isPhone} />;
  }
  if (!community || isPlain) return <WorkspaceSidebar org={community} isPhone={isPhone} />;
  return <CommunitySidebar key={community.id} org={community} section={section} isPhone={isPhone} />;
}

function useIsLoading(): boolean {
  return useAppState(({ synced, conversations }) => !synced && Object.keys(conversations).length === 0);
}

/** What the empty space of a list offers when the list holds the user's people. */
function usePeopleMenu(label: string) {
  const text = useText();
  const dialogs = useShellDialogs();
  const menu = useMenuAnchor();
  const entries = [
    { label: text("side_new_message"), onSelect: () => dialogs.open({ kind: "new" }) },
    { label: "New group", onSelect: () => dialogs.open({ kind: "newGroup" }) },
  ];
  return { openAt: menu.openAt, ui: <AnchoredMenu menu={menu} label={label} entries={entries} /> };
}

function PeopleSidebar({ section, isPhone }: Pick<SidebarProps, "section" | "isPhone">) {
  const text = useText();
  const menu = usePeopleMenu(text("side_direct_messages"));
  const isLoading = useIsLoading();
  const { conversationId } = useShownRoute();
  const showsFriends = section === "friends" || (section === "dms" && !conversationId && !isPhone);
  return (
    <div className="sidebar">
      <header className="sidebar-head">
        <strong>{text("side_direct_messages")}</strong>
        {isPhone && <PhoneButtons isDirect />}
      </header>
      <ScrolledList place="dms" isLoading={isLoading} onMenu={menu.openAt}>
        <DirectMessageHub showsFriends={showsFriends} />
        <DirectMessageList twoLine />
        <ArchivedConversations />
      </ScrolledList>
      {menu.ui}
    </div>
  );
}

function DiscoverSidebar({ isPhone }: Pick<SidebarProps, "isPhone">) {
  const text = useText();
  return (
    <div className="sidebar">
      <header className="sidebar-head">
        <strong>{text("discover_title")}</strong>
        {isPhone && <PhoneButtons />}
      </header>
      <nav className="sidebar-list" aria-label={text("discover_title")}>
        <a className="list-row" href={routePath({ section: "discover" })} aria-current="page">
          <Compass size={18} aria-hidden />
          <span className="list-row-name">{text("discover_all")}</span>
        </a>
        <DialogRow
          dialog={{ kind: "joinWorkspace" }}
          icon={<LogIn size={18} aria-hidden />}
          label={text("home_join_code")}
        />
        <DialogRow
          dialog={{ kind: "createWorkspace" }}
          icon={<Plus size={18} aria-hidden />}
          label={text("home_start_community")}
        />
      </nav>
    </div>
  );
}

interface WorkspaceSidebarProps {
  org: Org | null;
  isPhone: boolean;
}

/** On a service without categories one list holds the community's channels and the user's people. */
function WorkspaceSidebar({ org, isPhone }: WorkspaceSidebarProps) {
  const text = useText();
  const menu = usePeopleMenu(org?.name ?? text("side_direct_messages"));
  const isLoading = useIsLoading();
  return (
    <div className="sidebar">
      <header className="sidebar-head">
        <WorkspaceSwitch org={org} />
        {isPhone && <PhoneButtons />}
      </header>
      <ScrolledList place={org?.id ?? "none"} isLoading={isLoading} onMenu={menu.openAt}>
        <WorkspaceLists key={org?.id} orgId={org?.id ?? null} />
      </ScrolledList>
      {menu.ui}
    </div>
  );
}

interface CommunitySidebarProps extends Pick<SidebarProps, "section" | "isPhone"> {
  org: Org;
}

function CommunitySidebar({ org, section, isPhone }: CommunitySidebarProps) {
  const menu = useCommunityMenu(org);
  const themes = useCommunityThemes();
  const isLoading = useIsLoading();
  const knowsServer = useAppState(({ server }) => server !== null);
  const { unreadOnly } = useListFilters(org.id);
  const accent = themes.on ? computeAccentStyle(org.accent) : {};
  const tint = themes.on ? accentTintStyle(org.background) : {};
  return (
    <div
      className={Object.keys(accent).length > 0 ? "sidebar c-accent" : "sidebar"}
      style={{ ...tint, ...accent } as CSSProperties}
    >
      <header className="sidebar-head">
        <CommunitySwitch org={org} menu={menu} />
        {isPhone && <PhoneButtons />}
      </header>
      <ScrolledList
        place={org.id}
        top={<CommunityTop org={org} section={section} hasLook={themes.on} />}
        isLoading={isLoading || !knowsServer}
        onMenu={menu.openAt}
      >
        <OwnSections orgId={org.id} unreadOnly={unreadOnly} />
        <ChannelPanel orgId={org.id} />
      </ScrolledList>
      {menu.ui}
    </div>
  );
}

/** On a phone there is no bar above the lists. */
function PhoneButtons({ isDirect = false }: { isDirect?: boolean }) {
  const text = useText();
  const dialogs = useShellDialogs();
  const button = (dialog: ShellDialog, label: string, icon: ReactNode, title = label) => (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      title={title}
      onClick={() => dialogs.open(dialog)}
    >
      {icon}
    </button>
  );
  return (
    <>
      {button({ kind: "search" }, "Search Vantro", <Search size={18} aria-hidden />, "Search")}
      {isDirect && button({ kind: "new" }, text("side_new_message"), <PenSquare size={18} aria-hidden />)}
    </>
  );
}

const OWN_MENU = "a, button, input, textarea, summary, .list-row, .group-heading, [contenteditable]";

interface ScrolledListProps {
  place: string;
  /** Stands there also while the list loads. */
  top?: ReactNode;
  isLoading: boolean;
  /** For the empty space. */
  onMenu: ReturnType<typeof useMenuAnchor>["openAt"];
  children: ReactNode;
}

/** Comes back to where it was scrolled, for each place of its own. */
function ScrolledList({ place, top, isLoading, onMenu, children }: ScrolledListProps) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (list.current && !isLoading) list.current.scrollTop = scrollPositionOf(place);
  }, [place, isLoading]);
  const { conversationId } = useShownRoute();
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each of them another row may be the open one
  useLayoutEffect(() => {
    if (list.current) showOpenRow(list.current);
  }, [place, isLoading, conversationId]);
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
      {top}
      {isLoading ? <SkeletonRows count={8} /> : children}
    </div>
  );
}

/** One sees where one is, also after a jump from elsewhere. Far away, with what is around it. */
function showOpenRow(list: HTMLElement): void {
  const row = list.querySelector("[aria-current]");
  if (!row) return;
  const [outer, inner] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
  const isNear = inner.bottom > outer.top && inner.top < outer.bottom;
  row.scrollIntoView({ block: isNear ? "nearest" : "center" });
}
