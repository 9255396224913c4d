/** The emoji that were used last and the chosen skin tone. They stay on this device, each account's apart. */
import { useSyncExternalStore } from "react";
import * as v from "valibot";
import { isEmojiOnlyText } from "../../../contract/messages/expression-rules";
import { record } from "../../../contract/reading/record";
import { type Engine, type EngineArea, engineMemory } from "../../application/engine/engine";
import { ownValue } from "../../application/engine/own-value";
import { useEngine } from "../../application/state/engine-context";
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

const EmojiPrefs = record({
  /** The newest first. */
  recent: v.pipe(v.array(v.string()), v.readonly()),
  /** 0 is no tone of its own, 1 the lightest. */
  tone: v.number(),
});
type EmojiPrefs = v.InferOutput<typeof EmojiPrefs>;

const kept = ownValue<EmojiPrefs>("emoji", EmojiPrefs, { recent: [], tone: 0 });
export const emojiPrefs = (engine: Engine): EmojiPrefs => kept.get(engine);
const listeners = engineMemory(() => new Listeners());

export const EMOJI_PREFS: EngineArea = {
  async open(engine) {
    await kept.open(engine);
    takeOver(engine);
  },
};

/** Earlier versions kept them once for all accounts of a browser: the first one that opens goes on with them. */
function takeOver(engine: Engine): void {
  try {
    if (!localStorage.getItem(RECENT_KEY)) return;
    kept.set(engine, readEarlierPrefs(localStorage));
    for (const key of [RECENT_KEY, TONE_KEY]) localStorage.removeItem(key);
  } catch {
    // Without local storage there are none.
  }
}

function readEarlierPrefs(storage: Pick<Storage, "getItem">): EmojiPrefs {
  try {
    const recent: unknown = JSON.parse(storage.getItem(RECENT_KEY) ?? "[]");
    const tone = Number(storage.getItem(TONE_KEY) ?? 0);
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

function changePrefs(engine: Engine, changes: Partial<EmojiPrefs>): void {
  kept.set(engine, { ...emojiPrefs(engine), ...changes });
  listeners(engine).tell();
}

export function rememberRecentEmoji(engine: Engine, emoji: string): void {
  if (!isEmojiOnlyText(emoji)) return;
  const others = emojiPrefs(engine).recent.filter((recent) => recent !== emoji);
  changePrefs(engine, { recent: [emoji, ...others].slice(0, MOST_RECENT) });
}

export function setEmojiTone(engine: Engine, tone: number): void {
  changePrefs(engine, { tone });
}

export function useEmojiPrefs(): EmojiPrefs {
  const engine = useEngine();
  return useSyncExternalStore(listeners(engine).subscribe, () => emojiPrefs(engine));
}
