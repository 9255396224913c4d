/** What the address stands for in the frame, and what follows from going somewhere. */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { Org } from "../../contract/communities/community-records";
import { openConversation } from "../application/engine/messages/windows";
import { setFocused } from "../application/engine/reading/reading";
import {
  communityPlaceFor,
  rememberLastPlace,
  resolveCommunityLanding,
  saveCommunityPlace,
  shouldOpenLobbyFirst,
} from "../application/navigation/community-places";
import { leadOn } from "../application/navigation/leaving";
import {
  isSettingsSection,
  navigateTo,
  parseRoute,
  type Route,
  routePath,
  useRoute,
} from "../application/navigation/routes";
import { useAppState, useEngine } from "../application/state/engine-context";
import { focusScreen } from "../application/ui/keys/focus";
import { isEditableTarget } from "../application/ui/keys/focus-stops";
import { isWrittenAt } from "../conversation/composer/writing";
import { GUIDE_CHANGED, markGuideTasksDone } from "../discovery/guide/guide-ticks";

const START = parseRoute("/home");

/** Settings open above the place where the user was: that place, and whether they are open. */
export function useBackgroundRoute(route: Route): Route {
  const [background, setBackground] = useState(route);
  const isSettings = isSettingsSection(route.section);
  if (!isSettings && background !== route) setBackground(route);
  const place = isSettings ? background : route;
  useMissingConversation(place, () => {
    const { section } = place;
    if (isSettings) setBackground(parseRoute(routePath({ section })));
    else leadOn(() => navigateTo({ section }, true));
  });
  return isSettingsSection(place.section) ? START : place;
}

/** A conversation that the user can't see any more leads to its section, unless they were writing in it. */
function useMissingConversation(place: Route, leave: () => void): void {
  const { conversationId } = place;
  const engine = useEngine();
  const conversation = useAppState(({ conversations }) =>
    conversationId === null ? undefined : conversations[conversationId],
  );
  const isMissing = useAppState(({ synced }) => synced) && conversationId !== null && !conversation;
  const orgId = useRef<string | null>(null);
  useEffect(() => {
    if (!isMissing) orgId.current = conversation?.orgId ?? null;
  }, [isMissing, conversation]);
  const leaveNow = useEffectEvent(() => {
    // Beside their words they read why.
    if (isWrittenAt(engine, place)) return;
    const isCommunityGone =
      orgId.current !== null && !engine.state.get().orgs.some(({ id }) => id === orgId.current);
    // Of that they have been told.
    if (!isCommunityGone) engine.notice("info", "That conversation isn't available to you.");
    leave();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: from one that is missing, an old link may lead to another
  useEffect(() => {
    if (isMissing) leaveNow();
  }, [isMissing, conversationId]);
}

/** Tells the account what is on screen, so that it loads, marks and notifies accordingly. */
export function useOpenConversation(conversationId: string | null): void {
  const engine = useEngine();
  useLayoutEffect(() => {
    const open = () => void openConversation(engine, conversationId);
    // A page from the browser's memory has slept in the meantime.
    const reopen = ({ persisted }: PageTransitionEvent) => persisted && open();
    open();
    window.addEventListener("pageshow", reopen);
    return () => window.removeEventListener("pageshow", reopen);
  }, [engine, conversationId]);
}

/** Whoever opens a screen goes on in it: what stands between it and its button may be long. */
export function useScreenFocus({ section, conversationId }: Route): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them is another screen
  useEffect(() => {
    if (document.activeElement?.matches("body, :is(.top-bar, .shell-sidebar) *")) focusScreen();
  }, [section, conversationId]);
}

/** The first tasks of a community's guide are done once their channel has been seen. */
export function useGuideTicks(conversationId: string | null): void {
  const { store } = useEngine();
  const community = useAppState(({ orgs, conversations }) => {
    const orgId = conversationId === null ? undefined : conversations[conversationId]?.orgId;
    return orgs.find(({ id }) => id === orgId);
  });
  const orgId = community?.id;
  const guide = community?.guide;
  useEffect(() => {
    if (!orgId || !guide || !conversationId) return;
    void markGuideTasksDone(store, orgId, guide, conversationId).then((isNew) => {
      if (isNew) window.dispatchEvent(new Event(GUIDE_CHANGED));
    });
  }, [store, orgId, guide, conversationId]);
}

/** A conversation under the settings stays as it is, but nobody reads in it. */
export function useFocusReports(isCovered: boolean): void {
  const engine = useEngine();
  useEffect(() => {
    const report = () =>
      setFocused(engine, !isCovered && document.visibilityState === "visible" && document.hasFocus());
    const listening = new AbortController();
    const { signal } = listening;
    report();
    window.addEventListener("focus", report, { signal });
    window.addEventListener("blur", report, { signal });
    document.addEventListener("visibilitychange", report, { signal });
    return () => listening.abort();
  }, [engine, isCovered]);
}

/** Each community opens where the user left it. */
export function useCommunityLanding(community: Org | null, isPhone: boolean): void {
  const engine = useEngine();
  const route = useRoute();
  const { section, conversationId } = route;
  const channel = useAppState(({ conversations }) => {
    const open = conversationId ? conversations[conversationId] : undefined;
    return open?.type === "CHANNEL" && !open.voice && !open.archived ? open : null;
  });
  const isLanding = section === "home" && conversationId === null;
  const features = useAppState((state) => state.server?.features);
  const synced = useAppState((state) => state.synced);
  const conversations = useAppState((state) => (isLanding ? state.conversations : null));

  useLayoutEffect(() => {
    if (channel?.orgId) saveCommunityPlace(engine, channel.orgId, channel.id);
  }, [engine, channel]);
  useLayoutEffect(() => {
    if (!community || !features || !conversations) return;
    // On a phone the list of channels is a page of its own.
    if (isPhone && !shouldOpenLobbyFirst(community, features)) return;
    const remembered = communityPlaceFor(engine, community.id);
    const landing = resolveCommunityLanding(community, features, conversations, remembered, synced);
    if (landing) leadOn(() => navigateTo(landing, true));
  }, [engine, community, features, conversations, synced, isPhone]);
}

export function useLastPlace(route: Route): void {
  const engine = useEngine();
  const { section, conversationId } = route;
  const isPlace = !isSettingsSection(section) && section !== "oauth";
  const path = isPlace && (conversationId !== null || section === "lobby") ? routePath(route) : null;
  useEffect(() => {
    if (path) rememberLastPlace(engine, path);
  }, [engine, path]);
}

/** The browser's own menu is for text fields. */
export function useOwnContextMenus(): void {
  useEffect(() => {
    const suppress = (event: MouseEvent) => {
      if (!isEditableTarget(event.target)) event.preventDefault();
    };
    document.addEventListener("contextmenu", suppress);
    return () => document.removeEventListener("contextmenu", suppress);
  }, []);
}
