/**
 * The address names what the signed-in page shows. This module reads and writes those paths, moves between them
 * without loading a page, and decides which links are the app's own.
 */
import { useSyncExternalStore } from "react";
import { ROUTE_SECTIONS } from "../../../desktop/shared/policy";
import { hasLeft } from "./leaving";

const SETTINGS_PAGES = [
  "you",
  "profile",
  "account",
  "devices",
  "notifications",
  "calls",
  "appearance",
  "storage",
  "security",
  "about",
  "advanced",
  "shortcuts",
  "health",
  "usage",
  "points",
  "leaderboards",
  "creators",
  "developer",
] as const;

export const WORKSPACE_PAGES = [
  "pins",
  "overview",
  "people",
  "invitations",
  "channels",
  "roles",
  "audit",
  "usage",
  "meetings",
  "applications",
  "reports",
  "security",
  "bans",
  "guide",
  "onboarding",
  "expressions",
  "bots",
  "rules",
  "theme",
  "lobby",
] as const;

const PLAIN_PANELS = ["details", "search", "pinned", "threads", "members"] as const;

const ROUTE_ID_PATTERN = /^[A-Za-z0-9_-]{1,128}$/;

export type RouteSection = (typeof ROUTE_SECTIONS)[number];

export type SettingsPage = (typeof SETTINGS_PAGES)[number];

export interface Route {
  section: RouteSection;
  conversationId: string | null;
  panel: (typeof PLAIN_PANELS)[number] | "thread" | null;
  /** The root message of the open thread, with panel "thread". */
  threadRoot: string | null;
  settingsPage: SettingsPage;
  workspacePage: (typeof WORKSPACE_PAGES)[number];
}

const HOME: Route = {
  section: "home",
  conversationId: null,
  panel: null,
  threadRoot: null,
  settingsPage: "profile",
  workspacePage: "overview",
};

const ROUTE_EVENT = "vantro:route";
const HERE_EVENT = "vantro:here";

export function parseRoute(path: string): Route {
  const [first, second, third, fourth, fifth] = pathSegments(path);
  const section = memberOf(ROUTE_SECTIONS, first) ?? HOME.section;
  if (section === "settings")
    return { ...HOME, section, settingsPage: memberOf(SETTINGS_PAGES, second) ?? "profile" };
  if (section === "workspace") {
    return { ...HOME, section, workspacePage: memberOf(WORKSPACE_PAGES, second) ?? "overview" };
  }
  if (second !== "c" || !isRouteId(third)) return { ...HOME, section };
  const conversation = { ...HOME, section, conversationId: third };
  if (fourth === "thread") {
    return isRouteId(fifth) ? { ...conversation, panel: "thread", threadRoot: fifth } : conversation;
  }
  return { ...conversation, panel: memberOf(PLAIN_PANELS, fourth) ?? null };
}

export function routePath(route: Partial<Route> & Pick<Route, "section">): string {
  if (route.section === "settings") return `/settings/${route.settingsPage ?? HOME.settingsPage}`;
  if (route.section === "workspace") return `/workspace/${route.workspacePage ?? HOME.workspacePage}`;
  if (route.section === "oauth") return "/oauth/authorize";
  if (!route.conversationId) return `/${route.section}`;
  return `/${route.section}/c/${encodeURIComponent(route.conversationId)}${panelSuffix(route)}`;
}

function panelSuffix({ panel, threadRoot }: Partial<Route>): string {
  if (!panel) return "";
  if (panel !== "thread") return `/${panel}`;
  return threadRoot ? `/thread/${encodeURIComponent(threadRoot)}` : "";
}

function pathSegments(path: string): string[] {
  const plain = path.replace(/^#/, "").replace(/^\//, "");
  return (plain.split(/[?#]/, 1)[0] ?? "")
    .split("/")
    .filter((segment) => segment !== "")
    .map(decodeSegment);
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return "";
  }
}

function memberOf<T extends string>(list: readonly T[], value: string | undefined): T | undefined {
  return list.find((entry) => entry === value);
}

/** Records are kept in plain objects by their ids, and there "constructor" would find something that is no record. */
function isRouteId(value: string | undefined): value is string {
  return value !== undefined && ROUTE_ID_PATTERN.test(value) && !(value in Object.prototype);
}

/** Settings are drawn over the last other route. */
export function isSettingsSection(section: RouteSection): boolean {
  return section === "settings" || section === "workspace";
}

/** The canonical path of a link to one of the app's own places, or null for every other link. */
export function routeFromInternalLink(href: string, origin: string = window.location.origin): string | null {
  if (!URL.canParse(href, origin)) return null;
  const url = new URL(href, origin);
  if (url.origin !== origin) return null;
  // Early versions kept the path behind "#".
  const isOldAddress =
    /^#\/[A-Za-z0-9/_%-]{0,300}$/.test(url.hash) && (url.pathname === "/" || url.pathname === "/index.html");
  const path = isOldAddress ? url.hash.slice(1) : url.pathname;
  if (!/^\/[A-Za-z0-9/_%-]{0,300}$/.test(path)) return null;
  const section = memberOf(ROUTE_SECTIONS, pathSegments(path)[0]);
  // A consent page must be loaded with its own query; it never opens from a click inside the app.
  return section && section !== "oauth" ? routePath(parseRoute(path)) : null;
}

/** Resolves once they are there, or with false where they stay for what they were writing. */
export async function arriveAt(path: string, replace = false): Promise<boolean> {
  const { pathname, search, hash } = window.location;
  if (pathname + search === path && hash === "") {
    window.dispatchEvent(new Event(HERE_EVENT));
    return true;
  }
  return hasLeft(() => {
    if (replace) window.history.replaceState({ vantro: 1 }, "", path);
    else window.history.pushState({ vantro: 1 }, "", path);
    announceRoute();
  });
}

export function navigatePath(path: string, replace = false): void {
  void arriveAt(path, replace);
}

export function navigateTo(route: Parameters<typeof routePath>[0], replace = false): void {
  navigatePath(routePath(route), replace);
}

export function announceRoute(): void {
  window.dispatchEvent(new Event(ROUTE_EVENT));
}

/** Runs the listener after every change of the address, the browser's own buttons included. */
export function onRouteChange(listener: () => void): () => void {
  window.addEventListener("popstate", listener);
  window.addEventListener(ROUTE_EVENT, listener);
  return () => {
    window.removeEventListener("popstate", listener);
    window.removeEventListener(ROUTE_EVENT, listener);
  };
}

/** Hears of everybody who goes where they are already. */
export function onHere(listener: () => void): () => void {
  window.addEventListener(HERE_EVENT, listener);
  return () => window.removeEventListener(HERE_EVENT, listener);
}

let parsed = { path: "", route: HOME };

/** The same path gives the very same object, so that screens compare routes by identity. */
function currentRoute(): Route {
  const path = window.location.pathname;
  if (parsed.path !== path) parsed = { path, route: parseRoute(path) };
  return parsed.route;
}

export function useRoute(): Route {
  return useSyncExternalStore(onRouteChange, currentRoute);
}

/** Opens the app's own links without loading a page, and carries old "#/" addresses over. */
export function installLinkInterception(): () => void {
  const scrollRestoration = window.history.scrollRestoration;
  window.history.scrollRestoration = "manual";
  replaceOldAddress();
  window.addEventListener("hashchange", replaceOldAddress);
  document.addEventListener("click", followLink);
  return () => {
    window.history.scrollRestoration = scrollRestoration;
    window.removeEventListener("hashchange", replaceOldAddress);
    document.removeEventListener("click", followLink);
  };
}

function replaceOldAddress(): void {
  const { hash, origin } = window.location;
  if (hash.startsWith("#/")) navigatePath(routeFromInternalLink(`/${hash}`, origin) ?? "/home", true);
}

function followLink(event: MouseEvent): void {
  const modified = event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;
  if (event.defaultPrevented || event.button !== 0 || modified || !(event.target instanceof Element)) return;
  const link = event.target.closest("a[href]");
  const target = link?.getAttribute("target");
  if (!link || (target && target !== "_self") || link.hasAttribute("download")) return;
  const path = routeFromInternalLink(link.getAttribute("href") ?? "");
  if (!path) return;
  event.preventDefault();
  navigatePath(path);
}
