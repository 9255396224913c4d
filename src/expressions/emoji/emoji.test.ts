import { expect, test, vi } from "vitest";
import { emojiData } from "../../../scripts/emoji-data.mjs";
import { QUICK_REACTIONS } from "../../conversation/message/reactions/quick-reactions";
import { BUILT_IN_STICKER_PACKS } from "../../media/sticker-catalogue";
import { makeEngine } from "../../testing/engine";
import { type EmojiGroup, emojiWithTone, readEntry } from "./emoji-catalog";
import { EMOJI_PREFS, emojiPrefs, rememberRecentEmoji, setEmojiTone } from "./emoji-prefs";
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

const openAccount = (disk?: IDBFactory) => makeEngine({ areas: [EMOJI_PREFS], disk });

test("recent emoji are kept once each, the newest first, for one account and over its restart", async () => {
  const ada = await openAccount();
  for (const emoji of ["👍", "🎉", "no emoji", "👍"]) rememberRecentEmoji(ada, emoji);
  expect(emojiPrefs(ada).recent).toEqual(["👍", "🎉"]);
  for (let number = 100; number < 140; number++) rememberRecentEmoji(ada, String(number));
  setEmojiTone(ada, 5);
  const { recent, tone } = emojiPrefs(ada);
  expect([recent.length, recent[0], tone]).toEqual([32, "139", 5]);
  await vi.waitFor(async () => expect(emojiPrefs(await openAccount(ada.disk))).toEqual({ recent, tone }));
  expect(emojiPrefs(await openAccount())).toEqual({ recent: [], tone: 0 });
});

test.each([
  ['["👍", "no emoji", 5]', "3", { recent: ["👍"], tone: 3 }],
  ["[]", "7", { recent: [], tone: 0 }],
  ["not JSON", "3", { recent: [], tone: 0 }],
])("%s and tone %s, once kept for all accounts, go to the first that opens", async (recent, tone, taken) => {
  localStorage.setItem("vantro.emoji.recent", recent);
  localStorage.setItem("vantro.emoji.tone", tone);
  const prefs = [emojiPrefs(await openAccount()), emojiPrefs(await openAccount())];
  expect(prefs).toEqual([taken, { recent: [], tone: 0 }]);
});
