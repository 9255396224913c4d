/*
 * Pins down the rules that the bot settings forms rely on: which settings are refused and in which
 * words, how unreadable values fall back to defaults, how placeholders are filled, how XP becomes
 * a level and which texts name a channel. The settings cases go through one helper that fills in
 * defaults, normalizes and then validates. The tables compare whole sentences, so a reworded
 * message has to be changed here too.
 */
import { expect, test } from "vitest";
import {
  type BotSettings,
  type SetUpBot,
  withBotDefaults,
} from "../../../contract/bots/official/bot-settings";
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import { levelFromXp } from "../../../contract/bots/official/levels";
import {
  normalizeOfficialBotSettings,
  validateOfficialBotSettings,
} from "../../../contract/bots/official/settings-problems";
import { changedMembers } from "../../application/ui/settings/json-equal";
import { validateYouTubeSource } from "./bot-words";

/**
 * Lays the changes over the defaults of a bot that has nothing saved, so a case names just what it
 * is about. Validation sees the normalized settings, which is why a message can quote a cleaned-up
 * name: " !Help " is refused as !help.
 */
function problemOf<Key extends SetUpBot>(key: Key, changes: Partial<BotSettings[Key]>): string | null {
  const settings = { ...withBotDefaults(key, null), ...changes };
  return validateOfficialBotSettings(key, normalizeOfficialBotSettings(key, settings));
}

/** One character each, and two units of a string. */
const seeds = (count: number) => "🌱".repeat(count);
const command = (name: string, response = "Hi") => ({ name, response });

// The limit counts characters and not string units: 300 seeds have a length of 600 and still pass,
// while 301 don't.
test.each([
  [{ messages: [seeds(300)] }, null],
  [{ messages: [seeds(301)] }, "Keep each greeting to 300 characters."],
  [{ messages: [] }, "Write a greeting."],
  [{ messages: ["Hi", "  "] }, "A greeting is empty: write it or remove it."],
  [{ goodbye: seeds(301) }, "Keep the goodbye to 300 characters."],
])("greetings %o: %s", (changes, problem) => {
  expect(problemOf("welcomer", changes)).toBe(problem);
});

// The leading ! doesn't count towards the 32 characters, and names are compared without it,
// without outer spaces and in lower case: "rules" and "!RULES " are the same command.
test.each([
  [[command(`!${"a".repeat(32)}`)], null],
  [[command("a".repeat(33))], `!${"a".repeat(33)}: keep the name to 32 characters.`],
  [[command(" !Help ")], "!help is already a built-in command."],
  [[command("rules"), command("!RULES ")], "There's already a !rules."],
  [[command("a b")], "!a b: use letters, digits, - and _ only."],
  [[command("rules", " ")], "!rules needs an answer."],
])("commands %o: %s", (commands, problem) => {
  expect(problemOf("helper", { commands })).toBe(problem);
});

const reward = (level: number, roleId: string) => ({ level, roleId });

// Two rewards may share a level, but a role may not appear twice, not even at different levels.
test.each([
  [{ roleRewards: [reward(5, "a"), reward(5, "b")] }, null],
  [{ roleRewards: [reward(5, "a"), reward(9, "a")] }, "Each role can be a reward once."],
  [{ roleRewards: [reward(501, "a")] }, "Levels go from 1 to 500."],
  [{ roleRewards: [reward(5, "")] }, "Pick a role for level 5."],
  [{ boost: 3 }, "Pick an XP boost of 1×, 1.5× or 2×."],
])("levels %o: %s", (changes, problem) => {
  expect(problemOf("levels", changes)).toBe(problem);
});

// A threshold of "many" isn't a number, so it becomes 5, while the readable channelId beside it is
// kept.
test("what can't be read has its default, and only what has changed goes out", () => {
  const saved = withBotDefaults("starboard", { threshold: "many", channelId: "c1", later: true });
  expect(saved).toMatchObject({ threshold: 5, channelId: "c1" });
  // The blank emoji is normalized back to the one that was saved. It therefore doesn't count as a
  // change, and selfStar is all that differs.
  const next = normalizeOfficialBotSettings("starboard", { ...saved, emoji: " " });
  expect(changedMembers(saved, { ...next, selfStar: true })).toEqual({ selfStar: true });
});

// Filling is done in one pass: the {server} that came in with the name isn't filled again. A
// placeholder without a value, like {else}, is left standing.
test("a name with a placeholder in it stays as it is", () => {
  expect(fillPlaceholders("{name} in {server} {else}", { name: "{server}", server: "A" })).toBe(
    "{server} in A {else}",
  );
});

// The cases fit a level of the square root of XP / 100, rounded down: 899 gives 2.99 and so 2, 900
// gives exactly 3. Negative XP must come out as 0.
test.each([
  [-1, 0],
  [99, 0],
  [100, 1],
  [899, 2],
  [900, 3],
])("%i XP are level %i", (xp, level) => {
  expect(levelFromXp(xp)).toBe(level);
});

// Case, a mobile host and a closing slash don't matter. What follows the channel does: a link to
// its videos tab is refused, and so is a host that merely begins like the right one.
test.each([
  ["@ab", true],
  ["@a", false],
  [`@${"a".repeat(101)}`, false],
  ["HTTPS://M.YouTube.com/@Shed/", true],
  ["youtube.com/channel/UCabc-_1", true],
  ["youtube.com/channel/abc", false],
  ["youtube.com/@shed/videos", false],
  ["https://youtube.com.example/@shed", false],
])("%s names a channel: %s", (source, isGood) => {
  expect(validateYouTubeSource(source) === null).toBe(isGood);
});
