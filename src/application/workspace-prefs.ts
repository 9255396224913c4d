/**
 * What the user has arranged in one workspace: a community, or the space of their own. The service keeps one
 * such document for each, so that every device shows the same.
 */

import type { Conversation } from "./records/conversations";

/** The user's own space; every other workspace has the id of its community. */
export const PERSONAL_WORKSPACE = "personal";

export const NOTIFY_LEVELS = ["all", "mentions", "none"] as const;
export type NotifyLevel = (typeof NOTIFY_LEVELS)[number];

/** The end of a mute without an end: the last moment that a date can hold. */
export const MUTE_FOREVER = 8.64e15;

export interface SidebarSection {
  id: string;
  name: string;
  /** Conversation ids. */
  items: string[];
  collapsed: boolean;
}

export interface SavedItem {
  conversationId: string;
  messageId: string;
  savedAt: number;
  remindAt: number | null;
  done: boolean;
}

/** Groups communities in the rail. */
export interface RailFolder {
  id: string;
  name: string;
  color: string | null;
  orgIds: string[];
}

export interface WorkspacePrefs {
  /** Conversation ids. */
  starred: string[];
  sections: SidebarSection[];
  /** The keys of collapsed groups. */
  collapsed: string[];
  /** By conversation. */
  notify: Record<string, NotifyLevel>;
  /** Messages for later, newest first. */
  saved?: SavedItem[];
  community?: { level: NotifyLevel; suppressEveryone: boolean; mutedUntil?: number | null };
  railOrder?: string[];
  railFolders?: RailFolder[];
  /** By conversation. */
  mutedUntil?: Record<string, number>;
  categoryNotify?: Record<string, NotifyLevel>;
  /** The conversations left out of the sidebar. */
  hidden?: string[];
  communityThemes?: boolean;
  expressionFavorites?: string[];
  /** Most recent first. */
  expressionRecents?: string[];
}

export const EMPTY_WORKSPACE_PREFS: WorkspacePrefs = { starred: [], sections: [], collapsed: [], notify: {} };

/** The workspace that a conversation is arranged in. */
export function workspaceIdFor({ orgId }: Pick<Conversation, "orgId">): string {
  return orgId ?? PERSONAL_WORKSPACE;
}

type Prefs = WorkspacePrefs | undefined;

export function conversationMutedUntil(
  prefs: Prefs,
  conversationId: string,
  now = Date.now(),
): number | null {
  return later(prefs?.mutedUntil?.[conversationId], now);
}

export function communityMutedUntil(prefs: Prefs, now = Date.now()): number | null {
  return later(prefs?.community?.mutedUntil, now);
}

function later(time: number | null | undefined, now: number): number | null {
  return typeof time === "number" && time > now ? time : null;
}

export function communityNotifyLevel(prefs: Prefs, now = Date.now()): NotifyLevel {
  return communityMutedUntil(prefs, now) === null ? (prefs?.community?.level ?? "all") : "none";
}

export function categoryNotifyLevel(prefs: Prefs, categoryId: string | null, now = Date.now()): NotifyLevel {
  const own = categoryId === null ? undefined : prefs?.categoryNotify?.[categoryId];
  return own ?? communityNotifyLevel(prefs, now);
}

export function effectiveNotifyLevel(
  prefs: Prefs,
  conversationId: string,
  categoryId: string | null = null,
  now = Date.now(),
): NotifyLevel {
  const isMuted = conversationMutedUntil(prefs, conversationId, now) ?? communityMutedUntil(prefs, now);
  if (isMuted !== null) return "none";
  return prefs?.notify[conversationId] ?? categoryNotifyLevel(prefs, categoryId, now);
}

export function everyoneMentionsAllowed(prefs: Prefs): boolean {
  return prefs?.community?.suppressEveryone !== true;
}

/** Somebody who is named hears of it even where nothing else reaches them. */
export function notifiesAtLevel(level: NotifyLevel, mention: "me" | "all" | null): boolean {
  if (level === "all") return true;
  return level === "mentions" ? mention !== null : mention === "me";
}
