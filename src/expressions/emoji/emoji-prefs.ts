/** The emoji that were used last and the chosen skin tone. They stay on this device. */
import { useSyncExternalStore } from "react";
import { isEmojiOnlyText } from "../../../contract/messages/expression-rules";
import { Listeners } from "../../application/state/listeners";

const RECENT_KEY = "vantro.emoji.recent";
const TONE_KEY = "vantro.emoji.tone";
const MOST_RECENT = 32;
const DARKEST_TONE = 5;

export const SKIN_TONE_LABELS = [
  "Default skin tone",
  "Light skin tone",
  "Medium-light skin tone",
  "Medium skin tone",
  "Medium-dark skin tone",
  "Dark skin tone",
] as const;

interface EmojiPrefs {
  /** The newest first. */
  recent: readonly string[];
  /** 0 is no tone of its own, 1 the lightest. */
  tone: number;
}

let prefs = readPrefs(globalThis.localStorage);
const listeners = new Listeners();

export function readPrefs(storage: Pick<Storage, "getItem"> | undefined): EmojiPrefs {
  try {
    const recent: unknown = JSON.parse(storage?.getItem(RECENT_KEY) ?? "[]");
    const tone = Number(storage?.getItem(TONE_KEY) ?? 0);
    const isTone = Number.isInteger(tone) && tone >= 0 && tone <= DARKEST_TONE;
    return {
      recent: Array.isArray(recent) ? recent.filter(isEmoji).slice(0, MOST_RECENT) : [],
      tone: isTone ? tone : 0,
    };
  } catch {
    return { recent: [], tone: 0 };
  }
}

function isEmoji(value: unknown): value is string {
  return typeof value === "string" && isEmojiOnlyText(value);
}

function changePrefs(changes: Partial<EmojiPrefs>): void {
  prefs = { ...prefs, ...changes };
  try {
    localStorage.setItem(RECENT_KEY, JSON.stringify(prefs.recent));
    localStorage.setItem(TONE_KEY, String(prefs.tone));
  } catch {
    // They hold until the page closes.
  }
  listeners.tell();
}

export function rememberRecentEmoji(emoji: string): void {
  if (!isEmojiOnlyText(emoji)) return;
  const others = prefs.recent.filter((recent) => recent !== emoji);
  changePrefs({ recent: [emoji, ...others].slice(0, MOST_RECENT) });
}

export function setEmojiTone(tone: number): void {
  changePrefs({ tone: Math.min(DARKEST_TONE, Math.max(0, Math.round(tone))) });
}

export function useEmojiPrefs(): EmojiPrefs {
  return useSyncExternalStore(listeners.subscribe, () => prefs);
}
