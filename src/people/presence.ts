/** How somebody appears to others, and for how long. */
import { entryOf } from "../../contract/reading/entry-of";
import { DAY_MS, HOUR_MS } from "../../contract/time/durations";
import { changeOwnPresence } from "../application/engine/connection/own-user";
import type { Engine } from "../application/engine/engine";
import type { TextKey } from "../i18n/catalog/keys";
import type { Translate } from "../i18n/text";
import { updateOwnUser } from "./own-user";

/**
 * The modes a user can choose, in the order of the cards. The tables below are keyed by them, and
 * TypeScript asks for a label and hint for each new one.
 */
export const PRESENCE_MODES = ["auto", "idle", "dnd", "invisible"] as const;
export type PresenceMode = (typeof PRESENCE_MODES)[number];

export const PRESENCE_MODE_TEXTS: Readonly<Record<PresenceMode, { label: string; hint: string }>> = {
  auto: { label: "Online", hint: "Automatic: online while Vantro is open" },
  idle: { label: "Idle", hint: "Shows you're away" },
  dnd: { label: "Do not disturb", hint: "Pauses notifications on all your devices for as long" },
  invisible: { label: "Invisible", hint: "You appear offline, and your last seen doesn't change" },
};

/**
 * Keys of the translated names; "auto" is shown as online.
 */
export const PRESENCE_MODE_KEYS = {
  auto: "presence_online",
  idle: "presence_idle",
  dnd: "presence_dnd",
  invisible: "presence_invisible",
} as const;

/**
 * Lengths and not moments: the dialog adds them to the time of the click. Null has no end.
 */
export const PRESENCE_DURATIONS: readonly { label: string; ms: number | null }[] = [
  { label: "1 hour", ms: HOUR_MS },
  { label: "8 hours", ms: 8 * HOUR_MS },
  { label: "24 hours", ms: DAY_MS },
  { label: "7 days", ms: 168 * HOUR_MS },
  { label: "Until I change it", ms: null },
];

/** How long notifications pause when nothing else ends it. */
const DND_DEFAULT_PAUSE_MS = 720 * HOUR_MS;

/** The mode in force: a chosen one is over with its time. */
export function effectivePresenceMode(
  mode: string | null | undefined,
  until: number | null | undefined,
  now: number,
): PresenceMode {
  // Checked before the mode, as an end that has passed overrules whichever was chosen. The end
  // itself is already over: with `until` 10 and `now` 10 the answer is "auto".
  if (until != null && until <= now) return "auto";
  // Searching the list turns a plain string into a PresenceMode. Null and modes this list doesn't
  // have become "auto".
  return PRESENCE_MODES.find((known) => known === mode) ?? "auto";
}

/**
 * The pause ends together with the mode. Without an end it still gets one, 720 hours or 30 days
 * from now, because null would mean no pause at all.
 */
function dndPauseEnd(until: number | null, now: number): number {
  return until ?? now + DND_DEFAULT_PAUSE_MS;
}

/** `wasDnd` tells whether "do not disturb" was in force until now. */
export async function setPresence(
  engine: Engine,
  mode: PresenceMode,
  until: number | null,
  wasDnd: boolean,
): Promise<void> {
  // The presence goes first; if that fails, the error leaves here and the pause stays as it was.
  // If only the second request fails, the new mode is already set.
  await changeOwnPresence(engine, mode, until);
  // Leaving "do not disturb" ends the pause it brought. Going from "idle" to "invisible" sends
  // nothing more, so a pause set by itself runs on.
  if (mode === "dnd") await pauseNotificationsUntil(engine, dndPauseEnd(until, Date.now()));
  else if (wasDnd) await pauseNotificationsUntil(engine, null);
}

/** Null ends the pause. */
export async function pauseNotificationsUntil(engine: Engine, until: number | null): Promise<void> {
  // A field of the user's own record, so it holds for the account and not just for this device.
  await updateOwnUser(engine, { notificationsPausedUntil: until });
}

/**
 * Only what is worth saying of others. "offline" has no entry and so gives no text.
 */
const PRESENCE_TEXTS: Readonly<Record<string, TextKey & `presence_${string}`>> = {
  online: "presence_online",
  idle: "presence_idle",
  dnd: "presence_dnd",
};

/** Null for who is away, and for who doesn't show it. */
export function presenceText(
  text: Translate,
  presence: string | null | undefined,
  online: boolean | null | undefined,
): string | null {
  // `presence` goes before `online`, which counts only when the first is missing: null with true
  // reads as "online", "idle" with true as "idle". "" stands for neither and finds no entry.
  const key = entryOf(PRESENCE_TEXTS, presence ?? (online ? "online" : ""));
  return key ? text(key) : null;
}
