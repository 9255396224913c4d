import { expect, test } from "vitest";
import { emojiData } from "../../../scripts/emoji-data.mjs";
import { QUICK_REACTIONS } from "../../conversation/message/reactions/quick-reactions";
import { BUILT_IN_STICKER_PACKS } from "../../media/sticker-catalogue";
import { type EmojiGroup, emojiWithTone, readEntry } from "./emoji-catalog";
import { readPrefs, rememberRecentEmoji, setEmojiTone } from "./emoji-prefs";
import { searchEmoji, searchExpressions } from "./emoji-search";

function groupOf(...entries: [name: string, keywords: string][]): EmojiGroup[] {
  const items = entries.map(([name, keywords]) => readEntry([name, name, keywords, 1]));
  return [{ id: "smileys", items }];
}

test("the closest names come first, and each word has to begin a name or a keyword", () => {
  const groups = groupOf(
    ["laughing cat", "smile animal"],
    ["big smile", ""],
    ["smiley", ""],
    ["smile", ""],
    ["unsmiling", ""],
  );
  const found = (query: string) => searchEmoji(groups, query).map(({ name }) => name);
  expect(found(" Smile ")).toEqual(["smile", "smiley", "big smile", "laughing cat"]);
  expect(found("cat smi")).toEqual(["laughing cat"]);
  expect(found("cat dog")).toEqual([]);
  expect(found(" ")).toEqual([]);
});

test("a community's emoji are found by any part of their names", () => {
  const emoji = [{ name: "party_parrot" }, { name: "partly" }];
  expect(searchExpressions(emoji, ":parrot_par")).toEqual([{ name: "party_parrot" }]);
  expect(searchExpressions(emoji, " ")).toEqual(emoji);
});

test("the app's own reactions and stickers are emoji of the picker, in the same form", () => {
  const { groups }: { groups: { items: Parameters<typeof readEntry>[0][] }[] } = JSON.parse(emojiData());
  const items = groups.flatMap((group) => group.items.map(readEntry));
  const known = new Set(items.map(({ emoji }) => emoji));
  const stickers = BUILT_IN_STICKER_PACKS.flatMap((pack) => pack.stickers.map(({ emoji }) => emoji));
  expect([...QUICK_REACTIONS, ...stickers].filter((emoji) => !known.has(emoji))).toEqual([]);
  const [hand, pizza] = ["✋", "🍕"].map((emoji) => items.find((item) => item.emoji === emoji));
  expect([0, 1, 5].map((tone) => hand && emojiWithTone(hand, tone))).toEqual(["✋", "✋🏻", "✋🏿"]);
  expect(pizza && emojiWithTone(pizza, 3)).toBe("🍕");
});

test("recent emoji are kept once each, the newest first, and odd values in the storage count as none", () => {
  const stored = () => readPrefs(localStorage);
  for (const emoji of ["👍", "🎉", "no emoji", "👍"]) rememberRecentEmoji(emoji);
  expect(stored().recent).toEqual(["👍", "🎉"]);
  for (let number = 100; number < 140; number++) rememberRecentEmoji(String(number));
  expect(stored().recent).toHaveLength(32);
  expect(stored().recent[0]).toBe("139");
  setEmojiTone(7);
  expect(stored().tone).toBe(5);
  for (const tone of ["7", "2.5", "abc"]) {
    localStorage.setItem("vantro.emoji.tone", tone);
    expect(stored().tone).toBe(0);
  }
  localStorage.setItem("vantro.emoji.recent", "not JSON");
  expect(stored()).toEqual({ recent: [], tone: 0 });
});
