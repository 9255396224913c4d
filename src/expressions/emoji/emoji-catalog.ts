/** Every emoji with its name and search words. The file is fetched when somebody first looks for one. */
import { useEffect, useState } from "react";
import { withoutBoxes } from "./drawn-emoji";

export const EMOJI_CATEGORIES = [
  { id: "community", label: "Community" },
  { id: "recent", label: "Recently used" },
  { id: "smileys", label: "Smileys & emotion" },
  { id: "people", label: "People & body" },
  { id: "nature", label: "Animals & nature" },
  { id: "food", label: "Food & drink" },
  { id: "travel", label: "Travel & places" },
  { id: "activities", label: "Activities" },
  { id: "objects", label: "Objects" },
  { id: "symbols", label: "Symbols" },
  { id: "flags", label: "Flags" },
] as const;

export type EmojiCategory = (typeof EMOJI_CATEGORIES)[number]["id"];

export interface EmojiItem {
  emoji: string;
  name: string;
  /** Parted by single spaces. */
  keywords: string;
  /** Of the emoji standard that brought it. */
  version: number;
  /** From light to dark, for those that have all five. */
  tones?: readonly string[];
}

export interface EmojiGroup {
  id: EmojiCategory;
  items: readonly EmojiItem[];
}

type EmojiEntry = [emoji: string, name: string, keywords: string, version: number, tones?: readonly string[]];

const TONES = 5;

let pending: Promise<readonly EmojiGroup[]> | undefined;
/** Once they are there, a picker has them in its first frame. */
let loaded: readonly EmojiGroup[] | null = null;

export function loadEmojiCatalog(): Promise<readonly EmojiGroup[]> {
  pending ??= fetchCatalog();
  return pending;
}

async function fetchCatalog(): Promise<readonly EmojiGroup[]> {
  const response = await fetch("/emoji.json");
  if (!response.ok) throw new Error(`The emoji can't be read: ${response.status}`);
  const { groups }: { groups: { id: EmojiCategory; items: EmojiEntry[] }[] } = await response.json();
  loaded = withoutBoxes(groups.map(({ id, items }) => ({ id, items: items.map(readEntry) })));
  return loaded;
}

export function readEntry([emoji, name, keywords, version, tones]: EmojiEntry): EmojiItem {
  return { emoji, name, keywords, version, ...(tones?.length === TONES && { tones }) };
}

export function emojiWithTone({ emoji, tones }: Pick<EmojiItem, "emoji" | "tones">, tone: number): string {
  return tones?.[tone - 1] ?? emoji;
}

export function useEmojiCatalog(): { groups: readonly EmojiGroup[] | null; hasFailed: boolean } {
  const [groups, setGroups] = useState(loaded);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    loadEmojiCatalog().then(setGroups, () => setFailed(true));
  }, []);
  return { groups, hasFailed };
}
