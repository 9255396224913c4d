/** The frame of the signed-in app: where things stand, which screen the address means, and what opens above it. */
import { Fragment, useEffect, useState } from "react";
import type { Org } from "../../contract/communities/community-records";
import {
  isSettingsSection,
  navigatePath,
  type Route,
  routePath,
  useRoute,
} from "../application/navigation/routes";
import { hasScreen } from "../application/navigation/screens";
import { type ProfileRequest, ShellDialogsProvider } from "../application/navigation/shell-dialogs";
import { setReturningFlag } from "../application/splash";
import { useAppState, useEngine } from "../application/state/engine-context";
import { loadDialogsAhead } from "../application/ui/dialogs/lazy-dialog";
import { useMediaQuery } from "../application/ui/media-query";
import { PHONE_LAYOUT_QUERY } from "../application/ui/viewport";
import { isInCall, isTakingPart } from "../calls/call-state";
import { hangUp } from "../calls/end-call";
import { isWrittenAt } from "../conversation/composer/writing";
import { MessagesSkeleton } from "../conversation/messages-skeleton";
import { ConversationScreen, SidePanel } from "./conversation-place";
import { drawDialog, preloadSearch } from "./dialogs";
import { CommunityWelcome } from "./frame/community-welcome";
import { NewsLine } from "./frame/news-line";
import { PhoneTabBar } from "./frame/phone-tab-bar";
import { TopBar } from "./frame/top-bar";
import { WindowBadge } from "./frame/window-badge";
import { useOpenDialogs } from "./open-dialogs";
import { usePendingDialogs } from "./pending-dialogs";
import { CommunityRail } from "./rail/community-rail";
import { CallOverlay, ConsentPage, ProfileCard, SCREENS, SettingsFrame, SidebarCallPanel } from "./screens";
import { ShownRoute } from "./shown-route";
import { Sidebar } from "./sidebar/sidebar";
import {
  useBackgroundRoute,
  useCommunityLanding,
  useFocusReports,
  useGuideTicks,
  useLastPlace,
  useOpenConversation,
  useOwnContextMenus,
  useScreenFocus,
} from "./use-place";
import { useSelectedCommunity } from "./use-selected-community";
import { useShortcuts } from "./use-shortcuts";
import { UserPanel } from "./user-panel";
import "./shell.css";

/** Whoever comes from another website to say who they are sees that question alone. */
export function Shell() {
  return useRoute().section === "oauth" ? <ConsentPage /> : <Frame />;
}

function Frame() {
  const route = useRoute();
  const isPhone = useMediaQuery(PHONE_LAYOUT_QUERY);
  const community = useSelectedCommunity();
  const orgId = community?.id ?? null;
  const inCall = useAppState(isInCall);
  const isCallInFront = useAppState((state) => isTakingPart(state) && !state.call.minimized);
  const synced = useAppState((state) => state.synced);
  const background = useBackgroundRoute(route);
  const isSettings = isSettingsSection(route.section);
  /** On a phone the settings are a page like others. */
  const shown = isSettings && isPhone ? route : background;

  const dialogs = useOpenDialogs();
  const [profile, setProfile] = useState<ProfileRequest | null>(null);
  const [drawerPlace, setDrawerPlace] = useState<Route | null>(null);
  /** The drawer belongs to the place that it was opened at: going somewhere closes it. */
  const isDrawerOpen = drawerPlace === route;
  const closeDrawer = () => setDrawerPlace(null);

  useEffect(() => {
    setReturningFlag(true);
    window.requestIdleCallback?.(preloadSearch);
  }, []);
  useEffect(() => {
    if (synced) window.requestIdleCallback?.(loadAhead);
  }, [synced]);
  useOpenConversation(shown.conversationId);
  useScreenFocus(shown);
  useGuideTicks(route.conversationId);
  useFocusReports(isSettings || isCallInFront);
  useCommunityLanding(community, isPhone);
  useLastPlace(route);
  useOwnContextMenus();
  usePendingDialogs(dialogs.over, setProfile);
  useShortcuts({ orgId, openDialog: dialogs.over }, closeDrawer);

  const isList = shown.conversationId === null && (shown.section === "home" || shown.section === "dms");
  return (
    <ShellDialogsProvider value={dialogs.inPlace}>
      <div
        className={["shell", isPhone && (isList ? "phone-list" : "phone-page")].filter(Boolean).join(" ")}
        data-connection={useAppState((state) => state.connection)}
      >
        {isPhone && <NewsLine />}
        <div className="shell-brand" aria-hidden>
          <img src="/pipkin-96.webp" width={18} height={18} alt="" />
          Vantro
        </div>
        <TopBar
          section={shown.section}
          community={community}
          isDrawerOpen={isDrawerOpen}
          onMenu={() => setDrawerPlace(isDrawerOpen ? null : route)}
        >
          {!isPhone && <NewsLine />}
        </TopBar>
        <CommunityRail orgId={orgId} section={shown.section} />
        {isDrawerOpen && (
          <button type="button" className="shell-scrim" aria-label="Close" onClick={closeDrawer} />
        )}
        <aside className={isDrawerOpen ? "shell-sidebar open" : "shell-sidebar"} aria-label="Conversations">
          <ShownRoute value={shown}>
            <Sidebar community={community} section={shown.section} isPhone={isPhone} />
          </ShownRoute>
          {inCall && <SidebarCallPanel />}
          {!isPhone && <UserPanel />}
        </aside>
        {!(isSettings && isPhone) && <Place route={shown} community={community} />}
        {isSettings && (
          <SettingsFrame
            isPage={isPhone}
            label={route.section === "workspace" && community ? `${community.name} settings` : "Settings"}
            onClose={() => navigatePath(routePath(background))}
          >
            <Screen route={route} community={community} />
          </SettingsFrame>
        )}
        {isPhone && hasTabBar(shown) && <PhoneTabBar section={shown.section} />}
      </div>
      {dialogs.open.map(({ id, dialog }) => (
        <Fragment key={id}>{drawDialog(dialog, { orgId, onClose: () => dialogs.close(id) })}</Fragment>
      ))}
      {profile && <ProfileCard key={profile.userId} request={profile} onClose={() => setProfile(null)} />}
      <Call />
      <WindowBadge />
    </ShellDialogsProvider>
  );
}

/** A call that rings or begins comes first: nobody can wait for it. */
async function loadAhead(): Promise<void> {
  await Promise.all([CallOverlay.preload(), SidebarCallPanel.preload()]);
  await Promise.all([SCREENS.activity.preload(), SCREENS.later.preload()]);
  await loadDialogsAhead();
}

/** Its screens load with the first one. */
function Call() {
  const engine = useEngine();
  const isThere = useAppState(({ call }) => call.phase !== "idle");
  return isThere && <CallOverlay onClose={() => hangUp(engine)} />;
}

/** A conversation and a page of the settings have the whole phone. */
function hasTabBar({ section, conversationId, settingsPage }: Route): boolean {
  if (section === "settings") return settingsPage === "you";
  return conversationId === null && section !== "workspace";
}

interface PlaceProps {
  route: Route;
  community: Org | null;
}

/** The screen that the address means, with its panel beside it. */
function Place({ route, community }: PlaceProps) {
  const { conversationId } = route;
  const engine = useEngine();
  const isKnown = useAppState((state) => conversationId !== null && conversationId in state.conversations);
  const synced = useAppState((state) => state.synced);
  const isMissing = !isKnown && synced && !isWrittenAt(engine, route);
  if (!conversationId || isMissing) return <Screen route={route} community={community} />;
  if (!isKnown && !synced) {
    return (
      <main className="shell-opening" aria-busy>
        <MessagesSkeleton />
      </main>
    );
  }
  return (
    <>
      <ConversationScreen key={conversationId} conversationId={conversationId} route={route} />
      <SidePanel conversationId={conversationId} route={route} />
    </>
  );
}

function Screen({ route, community }: PlaceProps) {
  // Beside the direct conversations stand the people they are with.
  const section = route.section === "dms" ? "friends" : route.section;
  if (!hasScreen(section)) return <CommunityWelcome community={community} />;
  const Chosen = SCREENS[section];
  return <Chosen route={route} community={community} />;
}
