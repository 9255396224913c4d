/**
 * What the user has arranged in one workspace: a community, or the space of their own. The service keeps one
 * such document for each, so that every device shows the same.
 */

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
