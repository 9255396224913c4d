/**
 * The preferences of this browser profile: read and checked at the start and after a change in another window, replaced
 * whole, never changed in place. Nothing here goes to the service. Applying them dresses the document root, which the
 * stylesheets follow.
 */
import { useSyncExternalStore } from "react";
import { DEFAULT_SHARE_QUALITY, SHARE_QUALITIES, type ShareQuality } from "../../calls/share-quality";
import { resolveUiLanguage, textDirection, UI_LANGUAGES, type UiLanguage } from "../../i18n/language";
import { TRANSLATION_TARGETS, type TranslationTarget } from "../../i18n/translate";
import { Listeners } from "../state/listeners";
import { applyVibe, HEX_COLOUR } from "./vibe";

/**
 * Names the one record that is read at the start, written on each update, removed by a reset and
 * watched for in other windows. A new name would leave what people have stored unread.
 */
const PREFERENCES_KEY = "lyrax.prefs.v1";
/** What the boot script reads before the first paint of the next start. */
const LOOK_KEY = "vantro.look";

export const THEMES = ["system", "light", "dark", "black"] as const;
export const PALETTES = ["vantro", "midnight", "charcoal", "indigo", "plum", "amber"] as const;
export const QUICK_REACTIONS = ["👍", "❤️", "✅", "😂", "🔥", "🙏"] as const;

export interface AppPreferences {
  theme: (typeof THEMES)[number];
  /**
   * Goes with a picked theme: without it, a stored "system" is read as "dark" at the next load.
   */
  themeChosen: boolean;
  density: "comfortable" | "compact";
  reducedMotion: "system" | "on" | "off";
  highContrast: boolean;
  lineSpacing: "normal" | "relaxed";
  language: "system" | UiLanguage;
  palette: (typeof PALETTES)[number];
  textSize: "small" | "default" | "large";
  messageLayout: "stream" | "bubbles";
  animatedEmoji: boolean;
  mediaCards: boolean;
  askBeforeLinks: boolean;
  autoLoadPhotos: boolean;
  /**
   * Worked out anew at each load from notifyChoice and, while that is "unset", from the browser's
   * permission.
   */
  notifications: boolean;
  notifyChoice: "unset" | "on" | "off";
  groupNotifications: boolean;
  messageSound: boolean;
  callRingtone: boolean;
  inAppSound: boolean;
  soundVolume: number;
  notificationText: boolean;
  readReceipts: boolean;
  typing: boolean;
  enterToSend: boolean;
  orgId: string | null;
  collapsed: readonly string[];
  startHidden: boolean;
  translateConsent: boolean;
  translateTarget: TranslationTarget;
  noiseReduction: boolean;
  shareQuality: ShareQuality;
  shareAudio: boolean;
  memberList: boolean;
  dmProfile: boolean;
  paletteChosen: boolean;
  timeFormat: "auto" | "12" | "24";
  listPreview: "all" | "unread" | "none";
  uploadQuality: "standard" | "hd" | "original";
  swipeToReply: boolean;
  doubleTapReact: boolean;
  quickReaction: (typeof QUICK_REACTIONS)[number];
  youtubeInApp: boolean;
  builderMode: boolean;
  microphoneId: string | null;
  speakerId: string | null;
  outputVolume: number;
  echoCancellation: boolean;
  autoGain: boolean;
  joinMuted: boolean;
  joinDeafened: boolean;
  pushToTalk: boolean;
  pttKey: string | null;
  trustedSites: readonly string[];
  /**
   * The id of a built-in gradient, or "custom" for the colours in vibeCustom.
   */
  vibe: string | null;
  vibeCustom: readonly string[] | null;
  vibeStrength: number;
  communityColors: boolean;
  railDmBubbles: boolean;
  railFoldersOpen: readonly string[];
  /**
   * From a shortcut's id to its combination; an empty string turns the shortcut off, so it must
   * survive the reading.
   */
  keybinds: Readonly<Record<string, string>>;
}

/** A field's default with the reading of a stored value; every reading falls back to that default alone. */
interface Field<T> {
  fallback: T;
  read: (stored: unknown) => T;
}

function field<T>(fallback: T, accepts: (stored: unknown) => stored is T): Field<T> {
  return { fallback, read: (stored) => (accepts(stored) ? stored : fallback) };
}

function flag(fallback: boolean): Field<boolean> {
  return field(fallback, (stored) => typeof stored === "boolean");
}

/**
 * NoInfer leaves the options alone to decide the type, so a default that isn't among them fails to
 * compile.
 */
function choice<const T extends string>(fallback: NoInfer<T>, options: readonly T[]): Field<T> {
  return field<T>(fallback, (stored): stored is T => (options as readonly unknown[]).includes(stored));
}

function textOrNull(pattern: RegExp): Field<string | null> {
  return field<string | null>(
    null,
    (stored): stored is string => typeof stored === "string" && pattern.test(stored),
  );
}

/** Numbers from 0 to 100, halves rounded up; what lies outside is clamped or refused. */
function percent(fallback: number, outside: "clamp" | "refuse"): Field<number> {
  return {
    fallback,
    read: (stored) => {
      // NaN would pass through Math.min and Math.max unchanged, and a stored 1e999 parses as
      // Infinity, so both are refused first.
      if (typeof stored !== "number" || !Number.isFinite(stored)) return fallback;
      const clamped = Math.min(100, Math.max(0, stored));
      // 62.5 becomes 63 either way. 140 becomes 100 with "clamp" but the default with "refuse",
      // because clamping has changed it.
      return clamped === stored || outside === "clamp" ? Math.floor(clamped + 0.5) : fallback;
    },
  };
}

function texts(pattern: RegExp, most: number): Field<readonly string[]> {
  const matches = (entry: unknown): entry is string => typeof entry === "string" && pattern.test(entry);
  return {
    fallback: [],
    // Filters before it cuts, so that unusable entries don't take up places among the permitted
    // number. One bad entry costs only itself.
    read: (stored) => (Array.isArray(stored) ? stored.filter(matches).slice(0, most) : []),
  };
}

/**
 * Matches at the start of any string, also an empty one, so only the type is checked.
 */
const ANY_TEXT = /^/;

/**
 * The mapped type asks for an entry per preference: a new one without a default and a reading
 * doesn't compile.
 */
const FIELDS: { [Key in keyof AppPreferences]: Field<AppPreferences[Key]> } = {
  theme: choice("dark", THEMES),
  themeChosen: flag(false),
  density: choice("comfortable", ["comfortable", "compact"]),
  reducedMotion: choice("system", ["system", "on", "off"]),
  highContrast: flag(false),
  lineSpacing: choice("normal", ["normal", "relaxed"]),
  language: choice("system", ["system", ...UI_LANGUAGES]),
  palette: choice("vantro", PALETTES),
  textSize: choice("default", ["small", "default", "large"]),
  messageLayout: choice("stream", ["stream", "bubbles"]),
  animatedEmoji: flag(true),
  mediaCards: flag(true),
  askBeforeLinks: flag(false),
  autoLoadPhotos: flag(true),
  notifications: flag(false),
  notifyChoice: choice("unset", ["unset", "on", "off"]),
  groupNotifications: flag(true),
  messageSound: flag(true),
  callRingtone: flag(true),
  inAppSound: flag(true),
  soundVolume: percent(60, "clamp"),
  notificationText: flag(true),
  readReceipts: flag(true),
  typing: flag(true),
  enterToSend: flag(true),
  orgId: textOrNull(ANY_TEXT),
  collapsed: texts(ANY_TEXT, Number.POSITIVE_INFINITY),
  startHidden: flag(false),
  translateConsent: flag(false),
  translateTarget: choice(
    "en",
    TRANSLATION_TARGETS.map(({ code }) => code),
  ),
  noiseReduction: flag(true),
  shareQuality: choice(DEFAULT_SHARE_QUALITY, SHARE_QUALITIES),
  shareAudio: flag(false),
  memberList: flag(true),
  dmProfile: flag(true),
  paletteChosen: flag(false),
  timeFormat: choice("auto", ["auto", "12", "24"]),
  listPreview: choice("all", ["all", "unread", "none"]),
  uploadQuality: choice("standard", ["standard", "hd", "original"]),
  swipeToReply: flag(true),
  doubleTapReact: flag(true),
  quickReaction: choice("👍", QUICK_REACTIONS),
  youtubeInApp: flag(true),
  builderMode: flag(false),
  microphoneId: textOrNull(ANY_TEXT),
  speakerId: textOrNull(ANY_TEXT),
  outputVolume: percent(100, "refuse"),
  echoCancellation: flag(true),
  autoGain: flag(true),
  joinMuted: flag(false),
  joinDeafened: flag(false),
  pushToTalk: flag(false),
  pttKey: textOrNull(/^[A-Za-z0-9]{1,24}$/),
  trustedSites: texts(/^[a-z0-9.-]{1,253}$/, 200),
  vibe: textOrNull(/^[a-z-]{1,24}$/),
  vibeCustom: {
    fallback: null,
    // Unlike the other lists, one bad entry refuses the whole, as a gradient with a colour missing
    // would be another gradient. A list of one colour passes here and is turned down by
    // vibeColours when it is applied.
    read: (stored) =>
      Array.isArray(stored) && stored.every((entry) => typeof entry === "string" && HEX_COLOUR.test(entry))
        ? stored.slice(0, 3)
        : null,
  },
  vibeStrength: percent(60, "refuse"),
  communityColors: flag(true),
  railDmBubbles: flag(true),
  railFoldersOpen: texts(/^f_[A-Za-z0-9_-]{4,40}$/, 50),
  keybinds: {
    fallback: {},
    // Pairs are judged one by one: { search: "", "a b": "Mod+K" } keeps search, turned off, and
    // loses the other, whose id has a space in it.
    read: (stored) => {
      if (typeof stored !== "object" || stored === null || Array.isArray(stored)) return {};
      const usable = ([id, keys]: [string, unknown]) =>
        /^[A-Za-z]{1,32}$/.test(id) && typeof keys === "string" && keys.length <= 40;
      return Object.fromEntries(Object.entries(stored).filter(usable));
    },
  },
};

const FIELD_NAMES = Object.keys(FIELDS) as (keyof AppPreferences)[];

function readFields(stored: Record<string, unknown>): AppPreferences {
  // What this version doesn't know is carried along, so that a newer one finds its fields again.
  const record: Record<string, unknown> = { ...stored };
  for (const name of FIELD_NAMES) {
    // Overwrites the copied value with the checked one, so a known field never keeps a value of
    // the wrong type.
    record[name] = name in stored ? FIELDS[name].read(stored[name]) : FIELDS[name].fallback;
  }
  return record as unknown as AppPreferences;
}

/**
 * Shared by a failed load, a reset and applyAppearance, so nobody may write to it.
 */
const DEFAULT_APP_PREFERENCES: AppPreferences = readFields({});

function browserAllowsNotifications(): boolean {
  // Asks with typeof first, because naming a global that the browser lacks would throw.
  return typeof Notification !== "undefined" && Notification.permission === "granted";
}

function loadPreferences(): AppPreferences {
  try {
    // Stands inside the try because reaching for localStorage can itself throw where the browser
    // forbids storage.
    const text = localStorage.getItem(PREFERENCES_KEY);
    const stored: unknown = text ? JSON.parse(text) : {};
    const record = readFields(typeof stored === "object" && stored !== null ? { ...stored } : {});
    // Early versions stored these values without anybody having picked them.
    const theme = record.theme === "system" && !record.themeChosen ? "dark" : record.theme;
    // An "indigo" without paletteChosen becomes "vantro", and with it stays "indigo". Whoever
    // saves one of these two palettes has to set the flag in the same patch.
    const unpicked = ["indigo", "charcoal"].includes(record.palette) && !record.paletteChosen;
    // A record from before the choice existed has "unset" with notifications on, which counts as a
    // yes.
    const notifyChoice = record.notifyChoice === "unset" && record.notifications ? "on" : record.notifyChoice;
    // By now "on" gives true and "off" gives false, whatever was stored. "unset" gives true only
    // where the browser has already granted permission.
    return {
      ...record,
      theme,
      palette: unpicked ? "vantro" : record.palette,
      notifyChoice,
      notifications: notifyChoice === "on" || (notifyChoice === "unset" && browserAllowsNotifications()),
    };
  } catch {
    // Text that isn't JSON gives up the whole record, whereas a single bad field costs only that
    // field.
    return DEFAULT_APP_PREFERENCES;
  }
}

/**
 * Runs while the module is being evaluated, so the keys, the field table and the defaults have to
 * stand above it. It doesn't dress the page: that takes a change or a call of applyAppearance.
 */
let current = loadPreferences();
const listeners = new Listeners();

/**
 * Hands out the same object until something changes. React compares snapshots by identity, and a
 * fresh copy at each call would make it render again and again.
 */
export function getPreferences(): AppPreferences {
  return current;
}

export const subscribePreferences = listeners.subscribe;

export function usePreferences(): AppPreferences {
  return useSyncExternalStore(subscribePreferences, getPreferences);
}

/**
 * The patch isn't put through the field readings: a volume of 140 would be held as it is until the
 * next load clamps it to 100. Callers pass values that are already valid.
 */
export function updatePreferences(patch: Partial<AppPreferences>): void {
  // Replaced before the listeners are told, since they fetch the new record through
  // getPreferences.
  current = { ...current, ...patch };
  tryStorage(() => localStorage.setItem(PREFERENCES_KEY, JSON.stringify(current)));
  applyAndNotify();
}

export function resetPreferences(): void {
  // Removing the entry also raises the storage event in other windows, which then load the
  // defaults.
  tryStorage(() => localStorage.removeItem(PREFERENCES_KEY));
  current = DEFAULT_APP_PREFERENCES;
  applyAndNotify();
}

/** Another window has changed them, or forgotten everything. */
window.addEventListener("storage", ({ key, storageArea }) => {
  // A null key means that the storage was cleared as a whole. Session storage raises the same
  // event and is passed over, as are writes to the look entry. The window that wrote gets no
  // event, so this doesn't answer its own changes.
  if (storageArea !== localStorage || (key !== PREFERENCES_KEY && key !== null)) return;
  current = loadPreferences();
  applyAndNotify();
});

function applyAndNotify(): void {
  // Dresses the root first, so that a component which measures or reads styles when told finds the
  // new look.
  applyAppearance(current);
  listeners.tell();
}

/**
 * These five must be given; the rest may be left out.
 */
type Appearance = Pick<AppPreferences, "theme" | "palette" | "textSize" | "messageLayout" | "language"> &
  Partial<AppPreferences>;

export function applyAppearance(record: Appearance): void {
  // What the record leaves out comes from the defaults, not from the current preferences, so a
  // partial record resets the other attributes.
  const look = { ...DEFAULT_APP_PREFERENCES, ...record };
  const root = document.documentElement;
  const language = resolveUiLanguage(look.language);
  root.lang = language;
  root.dir = textDirection(language);
  root.dataset.density = look.density;
  root.dataset.motion = look.reducedMotion;
  root.dataset.contrast = look.highContrast ? "high" : "normal";
  root.dataset.lineSpacing = look.lineSpacing;
  root.dataset.textSize = look.textSize;
  root.dataset.messageLayout = look.messageLayout;
  // "system" is shown by the absence of the attribute, so one left by an earlier theme has to go.
  if (look.theme === "system") delete root.dataset.theme;
  else root.dataset.theme = look.theme;
  root.dataset.palette = look.palette;
  applyVibe(root, look.vibe, look.vibeCustom, look.vibeStrength);
  // Stores the theme as chosen, "system" included, not what it comes to on this device.
  tryStorage(() =>
    localStorage.setItem(LOOK_KEY, JSON.stringify({ theme: record.theme, palette: record.palette })),
  );
}

/** Full or forbidden storage costs only the memory of the choice: the page goes on with the record it holds. */
function tryStorage(write: () => void): void {
  // Takes a function rather than a value, so that an error from merely reaching localStorage is
  // caught here too.
  try {
    write();
  } catch {
    // Nothing to tell the user that the next start won't show by itself.
  }
}
