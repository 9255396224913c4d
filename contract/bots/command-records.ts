/** The slash commands that the bots of a community offer. */
import * as v from "valibot";
import { enumOrUnknown, record, shownName, shownWords } from "../reading/record";

export const COMMAND_OPTION_TYPES = ["string", "number", "boolean", "user"] as const;

const CommandOption = record({
  name: shownName,
  description: shownWords,
  type: enumOrUnknown(COMMAND_OPTION_TYPES),
  required: v.boolean(),
});
export type CommandOption = v.InferOutput<typeof CommandOption>;

/**
 * The bot's id and both its names travel within each command, so a list of commands can say whose
 * they are without another lookup.
 */
export const SlashCommand = record({
  name: shownName,
  description: shownWords,
  options: v.array(CommandOption),
  botId: v.string(),
  botUsername: v.string(),
  botDisplayName: v.string(),
});
export type SlashCommand = v.InferOutput<typeof SlashCommand>;

/**
 * Nothing here ties a value to the type of its option, and "user" has no value type of its own.
 */
export type OptionValue = string | number | boolean;
