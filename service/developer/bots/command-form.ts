/** How a bot describes its slash commands, and the options that people may give them. */
import * as v from "valibot";
import { COMMAND_OPTION_TYPES } from "../../../contract/bots/command-records";
import { list } from "../../../contract/reading/record";

const MOST_COMMANDS = 50;
const MOST_OPTIONS = 10;
const LONGEST_DESCRIPTION = 200;

/**
 * Put in lower case before the pattern is tried, so "Roll" is accepted and kept as "roll".
 */
const name = v.pipe(
  v.string(),
  v.toLowerCase(),
  v.regex(/^[a-z0-9-]{1,32}$/, "Names of commands and options are 1 to 32 letters, digits or hyphens."),
);
/**
 * Trimmed before it is measured, so blanks at the ends don't count towards the 200. Left out, it
 * becomes an empty text.
 */
const description = v.optional(v.pipe(v.string(), v.trim(), v.maxLength(LONGEST_DESCRIPTION)), "");

const option = v.object({
  name,
  description,
  type: v.optional(v.picklist(COMMAND_OPTION_TYPES), "string"),
  required: v.optional(v.boolean(), false),
});

/**
 * Works on names already in lower case, so "Roll" and "roll" count as the same.
 */
const isEachOnce = (named: readonly { name: string }[]) =>
  new Set(named.map((one) => one.name)).size === named.length;
const REPEATED = "Two commands, or two options of one, have the same name.";

const command = v.object({
  name,
  description,
  options: v.optional(
    v.pipe(
      list(option, MOST_OPTIONS),
      v.check((options) => isEachOnce(options), REPEATED),
    ),
    [],
  ),
});
export type BotCommand = v.InferOutput<typeof command>;

export const commandsBody = v.object({
  commands: v.pipe(
    list(command, MOST_COMMANDS),
    v.check((commands) => isEachOnce(commands), REPEATED),
  ),
});

/**
 * Checks only what any option could take. Whether a value fits its command is for optionProblem to
 * say.
 */
export const optionValues = v.record(
  v.string(),
  v.union([
    v.pipe(v.string(), v.minLength(1), v.maxLength(1000)),
    v.pipe(v.number(), v.finite()),
    v.boolean(),
  ]),
);
export type OptionValues = v.InferOutput<typeof optionValues>;

/**
 * The typeof that a value must have for each type of option. A user is given as an id, hence a
 * string.
 */
const FORMS = { string: "string", number: "number", boolean: "boolean", user: "string" } as const;

/** What is wrong with the values that somebody gives a command; null where nothing is. */
export function optionProblem(
  { name, options }: BotCommand,
  values: OptionValues,
  isMember: (userId: string) => boolean,
): string | null {
  // A Map, so that an option named like something every object inherits isn't taken for given.
  const given = new Map(Object.entries(values));
  for (const [key, value] of given) {
    const known = options.find((one) => one.name === key);
    if (!known) return `/${name} has no option "${key}".`;
    // Membership is asked about only for a user option whose value is a string: 5 fails before
    // isMember is called.
    const isGood = typeof value === FORMS[known.type] && (known.type !== "user" || isMember(String(value)));
    if (!isGood) return `/${name} can't use that ${key}.`;
  }
  // It counts whether the option was given, not what it holds, so false and 0 satisfy a required
  // one.
  const missing = options.find((one) => one.required && !given.has(one.name));
  return missing ? `/${name} needs ${missing.name}.` : null;
}
