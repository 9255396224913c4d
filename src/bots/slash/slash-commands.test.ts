/*
 * Pins down the steps that turn typed text into a bot command, each tested alone and without a
 * composer. Matching suggests commands while a name is typed, reading splits the rest into
 * options, and coercing turns each text into a value of its type. parseSlashCommand joins these
 * and has three outcomes: a command to run, a problem to show, or null for text that is no known
 * command.
 */
import { expect, test } from "vitest";
import type { CommandOption, SlashCommand } from "../../../contract/bots/command-records";
import {
  coerceCommandOption,
  matchSlashCommands,
  parseCommandOptions,
  parseSlashCommand,
  slashCommandTemplate,
} from "./slash-commands";

const option = (name: string, type: CommandOption["type"] = "string", required = false): CommandOption => {
  return { name, type, required, description: `The ${name}` };
};
const command = (name: string, botId: string, ...options: CommandOption[]): SlashCommand => {
  return { name, description: "", options, botId, botUsername: botId, botDisplayName: botId };
};
/**
 * dice's "roll" needs sides and casino's takes nothing, so the outcome tells which bot was chosen.
 * dice is listed first although casino sorts before it.
 */
const roll = command("roll", "dice", option("sides", "number", true), option("note"));
const commands = [roll, command("roll", "casino"), command("rain", "weather"), command("help", "weather")];
/**
 * Knows only ben, in upper or lower case, and answers null for others.
 */
const findUser = (username: string) => (username.toLowerCase() === "ben" ? "u1" : null);

// The name matches by its beginning, whatever its case, and a blank after it ends the suggestions.
test.each([
  ["/", ["help", "rain", "roll", "roll"]],
  ["/R", ["rain", "roll", "roll"]],
  ["/roll ", []],
  ["/ roll", []],
  ["roll", []],
])("%j suggests %j", (text, names) => {
  const found = matchSlashCommands(commands, text);
  expect(found.map(({ name }) => name)).toEqual(names);
  // Where both rolls are found, the last but one is casino's. The fallback lets the cases without
  // a match pass.
  expect(found.at(-2)?.botId ?? "casino").not.toBe("dice");
});

// Names are lowercased, the last of a repeated option wins, and a closing quote may be followed
// directly by the next option. An unclosed quote is plain text, so "there" is then a loose word
// and the whole is refused with null, unlike empty text, which gives no options.
test.each([
  ['a:1 B:"two words"c:x', { a: "1", b: "two words", c: "x" }],
  ['say:"hi', { say: '"hi' }],
  ['say:"hi there', null],
  ["a:1\n a:2 ", { a: "2" }],
  ["a:", { a: "" }],
  ["loose words", null],
  ["", {}],
])("reads the options %j", (text, expected) => {
  const options = parseCommandOptions(text);
  expect(options && Object.fromEntries(options)).toEqual(expected);
});

// A blank is refused although Number(" ") would be 0. With an @ a user is looked up by name;
// without one the text is taken as an id, so "u7" passes unchecked. Text may have 1000 characters
// but not 1001.
test.each([
  ["number", " 0x10 ", 16],
  ["number", "Infinity", null],
  ["number", " ", null],
  ["boolean", "YES", true],
  ["boolean", "1", null],
  ["user", "@BEN", "u1"],
  ["user", "@eve", null],
  ["user", "u7", "u7"],
  ["string", "", null],
  ["unknown", "x".repeat(1000), "x".repeat(1000)],
  ["string", "x".repeat(1001), null],
] as const)("takes a %s from %j", (type, text, expected) => {
  expect(coerceCommandOption({ type }, text, findUser)).toBe(expected);
});

// Without a preferred bot the first in the list is asked, so a bare "/roll" fails on dice's sides,
// while with casino preferred it runs. The example in the hint uses the command's first option, or
// the word "option" where it has none.
test.each([
  ["/nothing", null, null],
  ["/ROLL sides:6", null, { command: roll, options: { sides: 6 } }],
  ["/roll", "casino", { command: commands[1], options: {} }],
  ["/roll", null, { problem: "/roll needs sides (The sides)." }],
  ["/roll six", null, { problem: "Options go as name:value, like sides:something." }],
  ["/rain hard", null, { problem: "Options go as name:value, like option:something." }],
  ["/roll sides:six", null, { problem: "sides should be a number." }],
  ["/roll dice:6", null, { problem: '/roll has no option "dice".' }],
])("%j asks the right bot, or says what is wrong", (text, preferred, expected) => {
  expect(parseSlashCommand(text, commands, preferred, findUser)).toEqual(expected);
});

// Only required options are written out, so "note" is missing from the first.
test("a picked command stands there with what it needs", () => {
  expect([slashCommandTemplate(roll), slashCommandTemplate(command("rain", "weather"))]).toEqual([
    "/roll sides:",
    "/rain ",
  ]);
});
