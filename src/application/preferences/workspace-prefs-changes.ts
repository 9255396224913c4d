/**
 * The changes that people make to what they have arranged. A change says what was meant, "star this conversation", so
 * that it can be made again on a document which another device has changed in the meantime.
 */
import * as v from "valibot";
import {
  categoryNotifyLevel,
  chosenNotifyLevel,
  conversationMutedUntil,
  effectiveNotifyLevel,
} from "../../../contract/conversations/notify-rules";
import {
  LONGEST_SECTION_NAME,
  MOST_FAVORITES,
  MOST_RECENTS,
  MOST_SAVED,
  MOST_SECTIONS,
  MOST_STARRED,
  NOTIFY_LEVELS,
  type NotifyLevel,
  RailFolder,
  type SavedItem,
  type SidebarSection,
  type WorkspacePrefs,
} from "../../../contract/conversations/workspace-prefs";
import { integer, isJsonObject } from "../../../contract/reading/record";
import { cutText } from "../../../contract/text/cutting";
import type { Placement } from "./arrangement";

const SECTION_ID_SYMBOLS = "abcdefghijklmnopqrstuvwxyz0123456789";

/**
 * These checks must stand above the table, which uses them while it is being built. The functions
 * below it are hoisted and may follow.
 */
const id = v.string();
const level = v.picklist(NOTIFY_LEVELS);
const timeOrNull = v.nullable(v.number());

/** What each kind of change names, and what it makes of a document. */
const CHANGES = {
  place: change({ conversationId: id, sectionId: v.nullable(id), starred: v.boolean() }, place),
  move: change({ conversationId: id, delta: integer }, (prefs, { conversationId, delta }) => ({
    ...prefs,
    starred: moved(prefs.starred, conversationId, delta),
    sections: prefs.sections.map((section) => ({
      ...section,
      items: moved(section.items, conversationId, delta),
    })),
  })),
  hide: change({ conversationId: id, hidden: v.boolean() }, (prefs, { conversationId, hidden }) => ({
    ...prefs,
    hidden: withMember(prefs.hidden, conversationId, hidden),
  })),

  addSection: change({ id, name: v.string() }, (prefs, { id, name }) => {
    const title = sectionName(name);
    const isTaken = prefs.sections.some((section) => section.id === id);
    // Refused changes return the document itself. The check of the id also makes it harmless to
    // apply the same addition twice, which would otherwise give two sections with one id.
    if (title === "" || isTaken || prefs.sections.length >= MOST_SECTIONS) return prefs;
    return { ...prefs, sections: [...prefs.sections, { id, name: title, items: [], collapsed: false }] };
  }),
  renameSection: change({ id, name: v.string() }, (prefs, { id, name }) => {
    const title = sectionName(name);
    // A blank name leaves the old one standing, and an id that no section has changes nothing.
    return title === "" ? prefs : withSection(prefs, id, { name: title });
  }),
  deleteSection: change({ id }, (prefs, { id }) => ({
    ...prefs,
    sections: prefs.sections.filter((section) => section.id !== id),
  })),
  collapseSection: change({ id, collapsed: v.boolean() }, (prefs, { id, collapsed }) =>
    withSection(prefs, id, { collapsed }),
  ),
  collapse: change({ key: v.string(), collapsed: v.boolean() }, (prefs, { key, collapsed }) => ({
    ...prefs,
    collapsed: withMember(prefs.collapsed, key, collapsed),
  })),

  notify: change({ conversationId: id, level, categoryId: v.nullish(id) }, notify),
  notifyReset: change({ conversationId: id }, (prefs, { conversationId }) => ({
    ...prefs,
    notify: withEntry(prefs.notify, conversationId, null),
  })),
  muteUntil: change({ conversationId: id, until: timeOrNull }, (prefs, { conversationId, until }) => ({
    ...prefs,
    mutedUntil: withEntry(prefs.mutedUntil, conversationId, until),
  })),
  categoryNotify: change({ categoryId: id, level: v.nullable(level) }, (prefs, { categoryId, level }) => ({
    ...prefs,
    categoryNotify: withEntry(prefs.categoryNotify, categoryId, level),
  })),
  community: change(
    {
      level: v.optional(level),
      suppressEveryone: v.optional(v.boolean()),
      mutedUntil: v.nullish(v.number()),
    },
    changeCommunity,
  ),

  save: change(
    { conversationId: id, messageId: id, savedAt: v.number(), remindAt: v.nullish(v.number()) },
    (prefs, { conversationId, messageId, savedAt, remindAt }) => {
      const saved = prefs.saved ?? [];
      // Found by the message alone; the conversation isn't compared.
      const known = saved.find((item) => item.messageId === messageId);
      // Without remindAt the earlier reminder is kept, while null clears it: saving again over a
      // reminder at 9 keeps the 9. A message that was done is open again.
      const item: SavedItem = {
        conversationId,
        messageId,
        savedAt,
        remindAt: remindAt === undefined ? (known?.remindAt ?? null) : remindAt,
        done: false,
      };
      // The new item goes first and the cut falls at the end, on the items saved longest ago.
      // Where nothing was known, the filter removes nothing.
      return { ...prefs, saved: [item, ...saved.filter((other) => other !== known)].slice(0, MOST_SAVED) };
    },
  ),
  unsave: change({ messageId: id }, (prefs, { messageId }) => ({
    ...prefs,
    saved: (prefs.saved ?? []).filter((item) => item.messageId !== messageId),
  })),
  savedDone: change({ messageId: id, done: v.boolean() }, (prefs, { messageId, done }) =>
    withSaved(prefs, messageId, done ? { done, remindAt: null } : { done }),
  ),
  remind: change({ messageId: id, remindAt: timeOrNull }, (prefs, { messageId, remindAt }) =>
    withSaved(prefs, messageId, { remindAt, done: false }),
  ),

  railOrder: change({ orgIds: v.array(id) }, (prefs, { orgIds }) => ({
    ...prefs,
    railOrder: [...new Set(orgIds)],
  })),
  railLayout: change({ orgIds: v.array(id), folders: v.array(RailFolder) }, (prefs, { orgIds, folders }) => ({
    ...prefs,
    railOrder: [...new Set(orgIds)],
    railFolders: folders,
  })),
  communityThemes: change({ on: v.boolean() }, (prefs, { on }) => ({ ...prefs, communityThemes: on })),

  expressionFavorite: change({ id, on: v.boolean() }, (prefs, { id, on }) => {
    const favorites = prefs.expressionFavorites ?? [];
    // Without this, marking a favourite again would move it to the end of the list.
    if (on && favorites.includes(id)) return prefs;
    // New ones join at the end, so the negative cut drops the oldest from the front.
    return { ...prefs, expressionFavorites: withMember(favorites, id, on).slice(-MOST_FAVORITES) };
  }),
  expressionUsed: change({ id }, (prefs, { id }) => ({
    ...prefs,
    expressionRecents: [id, ...withMember(prefs.expressionRecents, id, false)].slice(0, MOST_RECENTS),
  })),
};

type Changes = typeof CHANGES;
/**
 * A union with one member per kind, each made of its name and the fields that its check yields. A
 * kind added to the table joins it without further work, and PrefOp<"place"> narrows it to one.
 */
export type PrefOp<Name extends keyof Changes = keyof Changes> = {
  [Kind in Name]: { op: Kind } & Parameters<Changes[Kind]["apply"]>[1];
}[Name];

/**
 * Ties the check to the function, so that the type of the second argument follows from the fields.
 */
function change<const Fields extends v.ObjectEntries>(
  fields: Fields,
  apply: (prefs: WorkspacePrefs, op: v.InferOutput<v.ObjectSchema<Fields, undefined>>) => WorkspacePrefs,
) {
  return { fields: v.object(fields), apply };
}

/** For what has lain on the disk, perhaps since another version. */
export function isPrefOp(value: unknown): value is PrefOp {
  // Looks only at the table's own keys; otherwise "toString" would be found on the prototype and
  // taken for a kind.
  if (!isJsonObject(value) || typeof value.op !== "string" || !Object.hasOwn(CHANGES, value.op)) return false;
  // The object check lets further keys pass, among them "op" itself.
  return v.is(CHANGES[value.op as keyof Changes].fields, value);
}

/**
 * Each change works on the result of the one before, so a section can be added and filled in one
 * go. The given document isn't altered, and an empty list returns it as it is. Kinds aren't
 * checked here, so what comes from storage has to pass isPrefOp first.
 */
export function applyPrefOps(prefs: WorkspacePrefs, ops: readonly PrefOp[]): WorkspacePrefs {
  return ops.reduce((current, op) => {
    // Each kind's function takes its own fields, which a look-up by name can't follow.
    const apply = CHANGES[op.op].apply as (prefs: WorkspacePrefs, op: PrefOp) => WorkspacePrefs;
    return apply(current, op);
  }, prefs);
}

/** What one click on a conversation's bell does: silence it, or let it be heard again. */
export function notificationToggleOps(
  prefs: WorkspacePrefs | undefined,
  conversationId: string,
  categoryId: string | null,
  now = Date.now(),
): PrefOp[] {
  // Anything short of silence is silenced by an entry of its own, whatever the category says.
  if (effectiveNotifyLevel(prefs, conversationId, categoryId, now) !== "none") {
    return [{ op: "notify", conversationId, level: "none", categoryId }];
  }
  const ops: PrefOp[] = [];
  // A mute has to be lifted separately, because the reset below removes only the level.
  if (conversationMutedUntil(prefs, conversationId, now) !== null) {
    ops.push({ op: "muteUntil", conversationId, until: null });
  }
  // In a silent category a reset would fall back to that silence, so the conversation needs an
  // "all" of its own. Elsewhere it is enough to drop its own level, and it then follows later
  // changes around it.
  if (categoryNotifyLevel(prefs, categoryId, now) === "none") {
    ops.push({ op: "notify", conversationId, level: "all", categoryId });
  } else if (chosenNotifyLevel(prefs, conversationId)) {
    ops.push({ op: "notifyReset", conversationId });
  }
  return ops;
}

export function newSectionId(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(12));
  // Twelve random bytes give twelve symbols after the prefix: a byte of 37 leaves 1 when divided
  // by the 36 symbols, which is "b".
  return `s_${Array.from(bytes, (byte) => SECTION_ID_SYMBOLS[byte % SECTION_ID_SYMBOLS.length]).join("")}`;
}

/** A place that can't be taken leaves the conversation where it is. */
function place(
  prefs: WorkspacePrefs,
  { conversationId, sectionId, starred }: Placement & { conversationId: string },
): WorkspacePrefs {
  // Taken out of everywhere first, so that it ends up in one place at most.
  const withoutIt = {
    ...prefs,
    starred: withMember(prefs.starred, conversationId, false),
    sections: prefs.sections.map((section) => ({
      ...section,
      items: withMember(section.items, conversationId, false),
    })),
  };
  if (starred) {
    // Counts without the conversation itself, so one that is already starred can be starred again
    // when the list is full and moves to the end. When there is no room, the untouched document is
    // returned, or it would lose its old place too.
    if (withoutIt.starred.length >= MOST_STARRED) return prefs;
    return { ...withoutIt, starred: [...withoutIt.starred, conversationId] };
  }
  // Neither starred nor in a section is a place as well. A starred conversation never gets this
  // far, so its section isn't looked at.
  if (sectionId === null) return withoutIt;
  const section = withoutIt.sections.find((candidate) => candidate.id === sectionId);
  // Reads the items from the cleaned copy, so that a conversation placed in its own section goes
  // to the end and isn't doubled.
  return section ? withSection(withoutIt, sectionId, { items: [...section.items, conversationId] }) : prefs;
}

function notify(
  prefs: WorkspacePrefs,
  {
    conversationId,
    level,
    categoryId = null,
  }: { conversationId: string; level: NotifyLevel; categoryId?: string | null },
): WorkspacePrefs {
  // No entry is kept where "all" applies anyway, so the conversation follows when that changes.
  // With the category at "none", "all" differs from it and is stored.
  const isDefault = level === "all" && categoryNotifyLevel(prefs, categoryId) === "all";
  // Choosing any level also lifts the conversation's mute. A document without mutes gets no empty
  // record for them.
  return {
    ...prefs,
    notify: withEntry(prefs.notify, conversationId, isDefault ? null : level),
    ...(prefs.mutedUntil && { mutedUntil: withEntry(prefs.mutedUntil, conversationId, null) }),
  };
}

function changeCommunity(
  prefs: WorkspacePrefs,
  change: Partial<NonNullable<WorkspacePrefs["community"]>>,
): WorkspacePrefs {
  const known = prefs.community;
  const { level = known?.level ?? "all", suppressEveryone = known?.suppressEveryone ?? false } = change;
  // Undefined keeps the known mute and null ends it, which is why ?? won't do here: it would treat
  // both alike.
  const mutedUntil = change.mutedUntil === undefined ? known?.mutedUntil : change.mutedUntil;
  // The key is left out when there is no mute, rather than stored as null.
  const community = { level, suppressEveryone, ...(typeof mutedUntil === "number" && { mutedUntil }) };
  // Where categories have levels of their own, an "all" may be what sets a conversation apart from
  // its category, so the entries stay.
  if (level !== "all" || Object.keys(prefs.categoryNotify ?? {}).length > 0) return { ...prefs, community };
  // "All" is what these conversations have anyway now, and should follow the next change.
  const own = Object.entries(prefs.notify).filter(([, level]) => level !== "all");
  return { ...prefs, community, notify: Object.fromEntries(own) };
}

function sectionName(name: string): string {
  // The first trim keeps leading blanks from using up the length, and the second removes a blank
  // that the cut has left at the end.
  return cutText(name.trim(), LONGEST_SECTION_NAME).trim();
}

function withSection(prefs: WorkspacePrefs, id: string, change: Partial<SidebarSection>): WorkspacePrefs {
  const sections = prefs.sections.map((section) => (section.id === id ? { ...section, ...change } : section));
  return { ...prefs, sections };
}

function withSaved(prefs: WorkspacePrefs, messageId: string, change: Partial<SavedItem>): WorkspacePrefs {
  // Keeps a document without the list from gaining an empty one.
  if (!prefs.saved) return prefs;
  return {
    ...prefs,
    saved: prefs.saved.map((item) => (item.messageId === messageId ? { ...item, ...change } : item)),
  };
}

/** A member that comes in goes to the end, also one that was there. */
function withMember(list: readonly string[] = [], member: string, isIn: boolean): string[] {
  // Taking the member out first rules out doubles: adding "a" to ["a", "b"] gives ["b", "a"]. A
  // missing list counts as empty.
  const others = list.filter((other) => other !== member);
  return isIn ? [...others, member] : others;
}

/** Null takes the entry out. */
function withEntry<Value>(
  entries: Readonly<Record<string, Value>> = {},
  key: string,
  value: NoInfer<Value> | null,
): Record<string, Value> {
  // Copies all but the named entry, so the stored record isn't altered.
  const { [key]: _, ...others } = entries;
  return value === null ? others : { ...others, [key]: value };
}

function moved(list: string[], member: string, delta: number): string[] {
  const from = list.indexOf(member);
  // A move is tried on the starred list and on each section; those without the conversation come
  // back as they are.
  if (from < 0) return list;
  // A step past either end stops there: in a list of three, 0 + 5 becomes 2 and 1 - 4 becomes 0.
  const to = Math.min(list.length - 1, Math.max(0, from + delta));
  // The target counts places after the removal: in ["a", "b", "c"], taking out "a" and putting it
  // in at 2 gives ["b", "c", "a"]. Both steps work on copies.
  return list.toSpliced(from, 1).toSpliced(to, 0, member);
}
