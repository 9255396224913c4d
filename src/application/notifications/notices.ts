/** What deserves the user's attention elsewhere, in as many words as they allow. */
import type { Engine } from "../engine/engine";
import { messagePath } from "../navigation/links";
import { type Route, routePath } from "../navigation/routes";
import { getPreferences } from "../preferences/prefs";
import { messageChimeState, soundChime } from "./chime";
import { showNotification } from "./show-notification";

function conversationHref(conversationId: string | null): string | null {
  return conversationId && routePath({ section: "home", conversationId });
}

/** Also by "Do not disturb". Calls ring all the same. */
export function areNoticesPaused({ state }: Pick<Engine, "state">): boolean {
  return (state.get().me?.notificationsPausedUntil ?? 0) > Date.now();
}

function pageHasFocus(): boolean {
  return document.visibilityState === "visible" && document.hasFocus();
}

type MessagePlace = Pick<Route, "section" | "threadRoot"> & {
  conversationId: string;
  /** Where it leads to one message, and not to the newest ones. */
  messageId?: string | null;
};

function placeHref({ messageId, ...place }: MessagePlace): string {
  if (messageId && !place.threadRoot) return messagePath(place.conversationId, messageId);
  return routePath({ ...place, panel: place.threadRoot ? "thread" : null });
}

/** While the app is in front, its own chime is enough. `database` is the account's. */
export function showMessageNotice(title: string, body: string, place: MessagePlace, database: string): void {
  const { notifications, notificationText, messageSound, inAppSound, soundVolume } = getPreferences();
  const isNoticed = notifications && !pageHasFocus();
  if (isNoticed) {
    const chimes = inAppSound && messageSound && soundVolume > 0 && messageChimeState() === "ready";
    showNotification({
      title: notificationText ? title : "Vantro",
      body: notificationText ? body : "New message",
      tag: place.threadRoot ?? place.conversationId,
      href: placeHref(place),
      // One sound for one message.
      silent: chimes || !messageSound,
      database,
    });
  }
  if (inAppSound && (messageSound || !isNoticed)) soundChime(soundVolume, pageHasFocus());
}

/** Somebody wants to be connected. */
export function showRequestNotice(who: string, database: string): void {
  const { notifications, notificationText, messageSound } = getPreferences();
  if (!notifications || pageHasFocus()) return;
  showNotification({
    title: notificationText ? "Connection request" : "Vantro",
    body: notificationText ? `${who} wants to connect with you` : "You have a new request",
    tag: "connection-requests",
    href: "/dms",
    silent: !messageSound,
    database,
  });
}

export function showReminderNotice(
  title: string,
  body: string,
  place: MessagePlace | null,
  database: string,
): void {
  const { notifications, notificationText, messageSound } = getPreferences();
  if (!notifications) return;
  showNotification({
    title: notificationText ? title : "Vantro reminder",
    body: notificationText ? body : "You have a reminder",
    tag: `reminder:${title}`,
    href: place ? placeHref(place) : "/later",
    silent: !messageSound,
    database,
  });
}

export function showMeetingNotice(
  title: string,
  body: string,
  conversationId: string | null,
  database: string,
): void {
  const { notifications, notificationText, messageSound } = getPreferences();
  if (!notifications) return;
  showNotification({
    title: notificationText ? title : "Vantro meeting",
    body: notificationText ? body : "A meeting starts soon",
    tag: `meeting:${title}`,
    href: conversationHref(conversationId),
    silent: !messageSound,
    database,
  });
}

export function showCallNotice(
  title: string,
  video: boolean,
  conversationId: string,
  database: string,
): void {
  const { notifications, notificationText } = getPreferences();
  if (!notifications || pageHasFocus()) return;
  showNotification({
    title: notificationText ? title : "Vantro",
    body: video ? "Incoming video call" : "Incoming voice call",
    tag: `call-${conversationId}`,
    href: conversationHref(conversationId),
    requireInteraction: true,
    database,
  });
}
