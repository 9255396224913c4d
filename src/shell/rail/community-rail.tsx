/** The narrow column of places: home, who has written, and the user's communities in their own order. */
import { Compass, Plus } from "lucide-react";
import { useRef } from "react";
import { isDirectConversation, unreadCount } from "../../application/lists/conversation-lists";
import { navigateTo, type RouteSection, routePath } from "../../application/navigation/routes";
import { hasScreen } from "../../application/navigation/screens";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { usePreferences } from "../../application/preferences/prefs";
import type { AppState } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { announcePlace } from "../../application/ui/announce";
import { CountMark } from "../../application/ui/count-mark";
import { useDragReorder } from "../../application/ui/lists/drag-reorder";
import { usePointing } from "../../application/ui/lists/use-pointing";
import {
  AnchoredMenu,
  contextMenuHandlers,
  type MenuGroup,
  useMenuAnchor,
} from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { useIncomingRequestCount } from "../../people/friends/known-connections";
import { useListKeyboardNav } from "../lists/list-keyboard-nav";
import { unreadDirectCount } from "../lists/shown-conversations";
import { markAllRead } from "../menus/reading";
import { CommunityButton } from "./community-button";
import { DirectMessageBubbles } from "./direct-message-bubbles";
import { FolderTile } from "./folder-tile";
import { type RailLayout, railEntries, reorderRail } from "./rail-layout";
import { useRailLayout } from "./use-rail-layout";
import "./rail.css";

interface CommunityRailProps {
  orgId: string | null;
  section: RouteSection;
}

export function CommunityRail({ orgId, section }: CommunityRailProps) {
  const text = useText();
  const engine = useEngine();
  const rail = useRef<HTMLElement>(null);
  const { railDmBubbles } = usePreferences();
  const { isPointing, pointing } = usePointing();
  const { layout, hasFolders, save } = useRailLayout();
  useListKeyboardNav(rail, `${section}:${orgId}`);
  useDragReorder(rail, (source, target, place) => {
    const next = reorderRail(layout, source, target, place, target.group);
    if (next === layout) return;
    save(next);
    announceMoved(engine.state.get(), next, source.id);
  });
  const selectedId = section === "dms" || section === "friends" || section === "discover" ? null : orgId;
  return (
    <nav ref={rail} className="rail" aria-label={text("rail_label")} {...pointing}>
      <HomeButton isCurrent={section === "dms" || section === "friends"} />
      {railDmBubbles && <DirectMessageBubbles isStill={isPointing} />}
      <hr className="rail-line" />
      {layout.order.length > 0 && (
        <ul className="rail-group" aria-label={text("rail_communities")}>
          {railEntries(layout).map((entry) => (
            <li key={entry.id}>
              {entry.kind === "org" ? (
                <CommunityButton
                  orgId={entry.id}
                  isCurrent={entry.id === selectedId}
                  takesOthers={hasFolders}
                />
              ) : (
                <FolderTile folder={entry.folder} selectedId={selectedId} layout={layout} onSave={save} />
              )}
            </li>
          ))}
        </ul>
      )}
      <NewCommunityButton />
      {hasScreen("discover") && <DiscoverLink isCurrent={section === "discover"} />}
    </nav>
  );
}

function announceMoved({ orgs }: AppState, layout: RailLayout, movedId: string): void {
  const folder = layout.folders.find(({ orgIds }) => orgIds.includes(movedId));
  const list = folder?.orgIds ?? railEntries(layout).map(({ id }) => id);
  const moved = [...orgs, ...layout.folders].find(({ id }) => id === movedId);
  announcePlace(list.indexOf(movedId), list.length, moved?.name, folder?.name);
}

function HomeButton({ isCurrent }: { isCurrent: boolean }) {
  const text = useText();
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const menu = useMenuAnchor();
  const requests = useIncomingRequestCount();
  const unread = useAppState(unreadDirectCount) + requests;
  const name = text("rail_home");
  const news = menu.anchor ? directIdsWithNews(engine.state.get()) : [];
  const entries: MenuGroup = [
    {
      label: "Mark all messages as read",
      disabled: news.length === 0,
      onSelect: () => markAllRead(engine, news),
    },
    "separator",
    { label: "Start a conversation", onSelect: () => dialogs.open({ kind: "new" }) },
    { label: "Create a group", onSelect: () => dialogs.open({ kind: "newGroup" }) },
    "separator",
    {
      label: text("nav_settings"),
      onSelect: () => navigateTo({ section: "settings", settingsPage: "profile" }),
    },
  ];
  return (
    <>
      <a
        className="rail-item"
        href={routePath({ section: "dms" })}
        title={name}
        aria-label={unread > 0 ? `${name}, ${text("nav_unread", { n: unread })}` : name}
        aria-current={isCurrent ? "page" : undefined}
        {...contextMenuHandlers(menu.openAt)}
      >
        <img src="/pipkin-96.webp" srcSet="/pipkin-192.webp 2x" alt="" draggable={false} />
        <CountMark count={unread} kind="direct" over />
      </a>
      <AnchoredMenu menu={menu} label={name} entries={entries} />
    </>
  );
}

/** Also the quiet ones, which no mark counts. */
function directIdsWithNews(state: AppState): string[] {
  return Object.values(state.conversations)
    .filter((conversation) => isDirectConversation(conversation) && unreadCount(state, conversation.id) > 0)
    .map(({ id }) => id);
}

/** The ways to another community. */
function useNewCommunityMenu(label: string) {
  const text = useText();
  const dialogs = useShellDialogs();
  const menu = useMenuAnchor();
  const entries: MenuGroup = [
    { label: text("home_start_community"), onSelect: () => dialogs.open({ kind: "createWorkspace" }) },
    { label: text("home_join_code"), onSelect: () => dialogs.open({ kind: "joinWorkspace" }) },
    hasScreen("discover") && {
      label: text("rail_discover"),
      onSelect: () => navigateTo({ section: "discover" }),
    },
  ];
  return { openAt: menu.openAt, ui: <AnchoredMenu menu={menu} label={label} entries={entries} /> };
}

function NewCommunityButton() {
  const text = useText();
  const dialogs = useShellDialogs();
  const name = text("rail_create");
  const menu = useNewCommunityMenu(name);
  return (
    <>
      <button
        type="button"
        className="rail-item"
        title={name}
        aria-label={name}
        onClick={() => dialogs.open({ kind: "createWorkspace" })}
        {...contextMenuHandlers(menu.openAt)}
      >
        <Plus size={20} aria-hidden />
      </button>
      {menu.ui}
    </>
  );
}

function DiscoverLink({ isCurrent }: { isCurrent: boolean }) {
  const text = useText();
  const name = text("rail_discover");
  const menu = useNewCommunityMenu(name);
  return (
    <>
      <a
        className="rail-item"
        href={routePath({ section: "discover" })}
        title={name}
        aria-label={name}
        aria-current={isCurrent ? "page" : undefined}
        {...contextMenuHandlers(menu.openAt)}
      >
        <Compass size={20} aria-hidden />
      </a>
      {menu.ui}
    </>
  );
}
