/** What of a conversation notifies its user, by all that was chosen for it. */
import { entryOf } from "../reading/entry-of";
import { everyoneMentionsAllowed, type NotifyLevel, type WorkspacePrefs } from "./workspace-prefs";

type Prefs = WorkspacePrefs | undefined;

export function conversationMutedUntil(
  prefs: Prefs,
  conversationId: string,
  now = Date.now(),
): number | null {
  return later(entryOf(prefs?.mutedUntil, conversationId), now);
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

/** What the user has chosen for this category alone, as the next one for a conversation. */
export function chosenCategoryLevel(prefs: Prefs, categoryId: string | null): NotifyLevel | undefined {
  return categoryId === null ? undefined : entryOf(prefs?.categoryNotify, categoryId);
}

export function chosenNotifyLevel(prefs: Prefs, conversationId: string): NotifyLevel | undefined {
  return entryOf(prefs?.notify, conversationId);
}

export function categoryNotifyLevel(prefs: Prefs, categoryId: string | null, now = Date.now()): NotifyLevel {
  return chosenCategoryLevel(prefs, categoryId) ?? communityNotifyLevel(prefs, now);
}

export function effectiveNotifyLevel(
  prefs: Prefs,
  conversationId: string,
  categoryId: string | null = null,
  now = Date.now(),
): NotifyLevel {
  const isMuted = conversationMutedUntil(prefs, conversationId, now) ?? communityMutedUntil(prefs, now);
  if (isMuted !== null) return "none";
  return chosenNotifyLevel(prefs, conversationId) ?? categoryNotifyLevel(prefs, categoryId, now);
}

/** Whether it calls the user when everybody is called there. Where they want to hear nothing, only their name does. */
export function hearsEveryone(
  prefs: Prefs,
  conversationId: string,
  categoryId: string | null,
  now = Date.now(),
): boolean {
  const level = effectiveNotifyLevel(prefs, conversationId, categoryId, now);
  return level !== "none" && everyoneMentionsAllowed(prefs);
}

/** Somebody who is named hears of it even where nothing else reaches them. */
export function notifiesAtLevel(level: NotifyLevel, mention: "me" | "all" | null): boolean {
  if (level === "all") return true;
  return level === "mentions" ? mention !== null : mention === "me";
}
