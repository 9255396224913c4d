/** What a text that begins with "/" asks of a bot: "/name", then its options as name:value. */
import * as v from "valibot";
import { type CommandOption, type OptionValue, SlashCommand } from "../../../contract/bots/command-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

const MOST_SUGGESTED = 10;
const LONGEST_VALUE = 1000;

const TYPED_NAME = /^\/([a-z0-9-]{0,32})$/i;
const COMMAND = /^\/([a-z0-9-]{1,32})(?:\s+([\s\S]*))?$/i;
/** An opening quote without a closing one is part of the value. */
const OPTION = /\s*([a-z0-9-]{1,32}):(?:"([^"]*)"|(\S*))/iy;

const OPTION_TYPE_WORDS: Readonly<Record<CommandOption["type"], string>> = {
  string: "some text",
  number: "a number",
  boolean: "true or false",
  user: "a person (@username)",
  unknown: "a value",
};

const TRUTHS = new Map([
  ...["true", "yes", "on"].map((word) => [word, true] as const),
  ...["false", "no", "off"].map((word) => [word, false] as const),
]);

const CommandsAnswer = record({ commands: v.array(SlashCommand) });

export async function fetchSlashCommands(
  { api }: ApiOwner,
  orgId: string,
  channelId: string,
): Promise<SlashCommand[]> {
  const place = path`/v1/orgs/${orgId}/commands?channelId=${channelId}`;
  return (await api.json("GET", place, CommandsAnswer)).commands;
}

interface Interaction {
  channelId: string;
  botId: string;
  command: string;
  options: Readonly<Record<string, OptionValue>>;
}

/** The bot's answer comes later, as a message or for this user alone. */
export async function postInteraction({ api }: ApiOwner, interaction: Interaction): Promise<void> {
  await api.call("POST", "/v2/interactions", { body: interaction });
}

/** Nothing as soon as the options begin. */
export function matchSlashCommands(commands: readonly SlashCommand[], text: string): SlashCommand[] {
  const typed = TYPED_NAME.exec(text)?.[1]?.toLowerCase();
  if (typed === undefined) return [];
  return commands
    .filter(({ name }) => name.startsWith(typed))
    .sort(
      (one, other) =>
        one.name.localeCompare(other.name) || one.botDisplayName.localeCompare(other.botDisplayName),
    )
    .slice(0, MOST_SUGGESTED);
}

/** Null for a text that has another form than a command. */
export function commandNameIn(text: string): string | null {
  return COMMAND.exec(text.trim())?.[1]?.toLowerCase() ?? null;
}

/** The text of a command that was picked, with the options that it can't do without. */
export function slashCommandTemplate({ name, options }: SlashCommand): string {
  const needed = options.filter(({ required }) => required).map((option) => `${option.name}:`);
  return `/${name} ${needed.join(" ")}`;
}

/** Values by the names of their options; null when something stands there that is no option. */
export function parseCommandOptions(text: string): Map<string, string> | null {
  const values = new Map<string, string>();
  const written = text.trimEnd();
  for (let at = 0; at < written.length; at = OPTION.lastIndex) {
    OPTION.lastIndex = at;
    const found = OPTION.exec(written);
    if (!found) return null;
    const [, name = "", quoted, bare = ""] = found;
    values.set(name.toLowerCase(), quoted ?? bare);
  }
  return values;
}

/** Gives the id of whoever has this username. */
type FindUser = (username: string) => string | null;

/** The value in the form that the option takes; null when it has another. */
export function coerceCommandOption(
  { type }: Pick<CommandOption, "type">,
  text: string,
  findUser: FindUser,
): OptionValue | null {
  switch (type) {
    case "number": {
      const number = Number(text);
      return text.trim() !== "" && Number.isFinite(number) ? number : null;
    }
    case "boolean":
      return TRUTHS.get(text.toLowerCase()) ?? null;
    case "user":
      return text.startsWith("@") ? findUser(text.slice(1)) : text || null;
    default:
      return text.length > 0 && text.length <= LONGEST_VALUE ? text : null;
  }
}

type ParsedCommand = { command: SlashCommand; options: Record<string, OptionValue> } | { problem: string };

/** Null for a text that is no command of these: it is sent as a message. */
export function parseSlashCommand(
  text: string,
  commands: readonly SlashCommand[],
  preferredBotId: string | null,
  findUser: FindUser,
): ParsedCommand | null {
  const rest = COMMAND.exec(text.trim())?.[2] ?? "";
  const typed = commandNameIn(text);
  const meant = commands.filter(({ name }) => name === typed);
  const command = meant.find(({ botId }) => botId === preferredBotId) ?? meant[0];
  if (!command) return null;
  const { name, options: known } = command;
  const given = parseCommandOptions(rest);
  if (!given) return { problem: `Options go as name:value, like ${known[0]?.name ?? "option"}:something.` };
  const options: Record<string, OptionValue> = {};
  for (const [key, value] of given) {
    const option = known.find((one) => one.name === key);
    if (!option) return { problem: `/${name} has no option "${key}".` };
    const coerced = coerceCommandOption(option, value, findUser);
    if (coerced === null) return { problem: `${key} should be ${OPTION_TYPE_WORDS[option.type]}.` };
    options[key] = coerced;
  }
  const missing = known.find((option) => option.required && !given.has(option.name));
  if (missing) {
    const about = missing.description && ` (${missing.description})`;
    return { problem: `/${name} needs ${missing.name}${about}.` };
  }
  return { command, options };
}
