/**
 * What the user has arranged in one workspace: a community, or the space of their own. The service keeps one
 * such document for each, so that every device shows the same.
 */
import * as v from "valibot";
import { integer, list, openRecord, record } from "../reading/record";

/** The user's own space; every other workspace has the id of its community. */
export const PERSONAL_WORKSPACE = "personal";

export const NOTIFY_LEVELS = ["all", "mentions", "none"] as const;
export type NotifyLevel = (typeof NOTIFY_LEVELS)[number];

/** The end of a mute without an end: the last moment that a date can hold. */
export const MUTE_FOREVER = 8.64e15;

export const MOST_STARRED = 200;
export const MOST_SECTIONS = 30;
export const LONGEST_SECTION_NAME = 60;
export const MOST_SAVED = 500;
export const MOST_FAVORITES = 100;
export const MOST_RECENTS = 40;

const level = v.picklist(NOTIFY_LEVELS);
const ids = v.array(v.string());

const SidebarSection = record({
  id: v.string(),
  name: v.pipe(v.string(), v.trim(), v.maxLength(LONGEST_SECTION_NAME)),
  /** Conversation ids. */
  items: ids,
  collapsed: v.optional(v.boolean(), false),
});
export type SidebarSection = v.InferOutput<typeof SidebarSection>;

const SavedItem = record({
  conversationId: v.string(),
  messageId: v.string(),
  savedAt: v.number(),
  remindAt: v.optional(v.nullable(v.number()), null),
  done: v.optional(v.boolean(), false),
});
export type SavedItem = v.InferOutput<typeof SavedItem>;

/** Groups communities in the rail. */
export const RailFolder = record({
  id: v.string(),
  name: v.optional(v.string(), ""),
  color: v.optional(v.nullable(v.string()), null),
  orgIds: ids,
});
export type RailFolder = v.InferOutput<typeof RailFolder>;

const members = {
  /** Conversation ids. */
  starred: v.optional(list(v.string(), MOST_STARRED), []),
  sections: v.optional(list(SidebarSection, MOST_SECTIONS), []),
  /** The keys of collapsed groups. */
  collapsed: v.optional(ids, []),
  /** By conversation. */
  notify: v.optional(v.record(v.string(), level), {}),
  /** Messages for later, newest first. */
  saved: v.optional(list(SavedItem, MOST_SAVED)),
  community: v.optional(
    record({
      level: v.optional(level, "all"),
      suppressEveryone: v.optional(v.boolean(), false),
      mutedUntil: v.nullish(v.number()),
    }),
  ),
  railOrder: v.optional(ids),
  railFolders: v.optional(v.array(RailFolder)),
  /** By conversation. */
  mutedUntil: v.optional(v.record(v.string(), v.number())),
  categoryNotify: v.optional(v.record(v.string(), level)),
  /** The conversations left out of the sidebar. */
  hidden: v.optional(ids),
  communityThemes: v.optional(v.boolean()),
  expressionFavorites: v.optional(list(v.string(), MOST_FAVORITES)),
  /** Most recent first. */
  expressionRecents: v.optional(list(v.string(), MOST_RECENTS)),
};

export type WorkspacePrefs = v.InferOutput<v.ObjectSchema<typeof members, undefined>>;
/** Keeps what it doesn't know: each device writes the whole document, and another one may be newer than this. */
export const WorkspacePrefs: v.GenericSchema<unknown, WorkspacePrefs> = openRecord(members);

/** The service's copy, with the number that grows at each change. */
export const WorkspaceDocument = record({ workspaceId: v.string(), rev: integer, prefs: WorkspacePrefs });
export type WorkspaceDocument = v.InferOutput<typeof WorkspaceDocument>;

export const EMPTY_WORKSPACE_PREFS: WorkspacePrefs = { starred: [], sections: [], collapsed: [], notify: {} };

type Prefs = WorkspacePrefs | undefined;

export function everyoneMentionsAllowed(prefs: Prefs): boolean {
  return prefs?.community?.suppressEveryone !== true;
}
