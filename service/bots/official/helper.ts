/** Answers commands: those that the community has written, and a few of its own. */
import { randomInt } from "node:crypto";
import { withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import { cutText } from "../../../contract/text/cutting";
import type { EventRecord } from "../../conversations/records";
import type { Service } from "../../service";
import { type BotAtWork, type BotWork, botsAtWork } from "./at-work";
import { CATALOGUE } from "./catalogue";
import { answer, type Command, commandIn, mentionOf, namedIn, nameIn } from "./commands";

const ORACLE = [
  "It is certain.",
  "Without a doubt.",
  "Yes, and soon.",
  "Most likely.",
  "Ask again later.",
  "Better not tell you now.",
  "Don't count on it.",
  "My sources say no.",
  "Very doubtful.",
];
const MOST_DICE = 20;
const MOST_SIDES = 1000;
const LONGEST_REASON = 100;

interface AwayRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
  reason: string;
  /** The message that told it. */
  toldIn?: string;
}

export function awayTable({ store }: Pick<Service, "store">) {
  return store.table<AwayRecord>("away_members");
}

type Ask = (bot: BotAtWork, words: string, event: EventRecord) => string;

/**
 * A command's name finds its function here, which returns the text of the answer. A name listed
 * here wins over a command that the community has given the same name.
 */
const BUILT_IN: Readonly<Record<string, Ask>> = {
  "8ball": () => `🎱 ${pick(ORACLE)}`,
  roll: (_, words) => roll(words),
  flip: () => (randomInt(2) === 0 ? "🪙 Heads" : "🪙 Tails"),
  choose: (_, words) => {
    // Commas and bars both part the options, and empty ones fall out, since an empty string
    // becomes an empty list in flatMap: "tea,, coffee" leaves two.
    const options = words.split(/[,|]/).flatMap((option) => option.trim() || []);
    return options.length < 2 ? "Give me a choice: !choose tea, coffee" : `I'd take ${pick(options)}.`;
  },
  afk: ({ service, orgId }, _, event) => {
    const { id: toldIn, senderUserId: userId } = event;
    // The id has one place for each member of each community. With toldIn kept, a later edit of
    // this message can find the record and change its reason.
    awayTable(service).put({ id: `${orgId}:${userId}`, orgId, userId, reason: reasonIn(event), toldIn });
    return "I'll tell whoever mentions you. You're back as soon as you write.";
  },
  /** Nobody has to know which bot answers what. */
  help: (bot) => {
    const ofBots = botsAtWork(bot.service, bot.orgId).flatMap(({ key }) => CATALOGUE[key].commands ?? []);
    const own = settingsOf(bot).commands.map(({ name }) => `!${name}`);
    return ["Ask me:", ...ofBots.map(({ usage }) => usage.split(" ")[0]), ...own].join(" ");
  },
};

export const helper: BotWork = {
  hear(bot, event) {
    if (event.cls !== "message") return;
    const command = commandIn(event);
    // This has to come before the command runs. It ends the sender's own absence, so after "!afk
    // lunch" it would remove the record that was just written.
    tellWhoIsAway(bot, event);
    if (command) run(bot, event, command);
  },

  check(bot) {
    const { length } = settingsOf(bot).commands;
    const detail = length === 0 ? "The community has none of its own" : `${length} of the community's own`;
    return [{ label: "Commands", ok: true, detail }];
  },
};

const settingsOf = ({ settings }: BotAtWork) => withBotDefaults("helper", settings);

function run(bot: BotAtWork, event: EventRecord, { name, words }: Command): void {
  // Only the table's own keys count: a plain lookup of "constructor" would find what every object
  // inherits.
  const builtIn = Object.hasOwn(BUILT_IN, name) ? BUILT_IN[name] : undefined;
  const own = settingsOf(bot).commands.find((command) => command.name === name);
  const { senderUserId } = event;
  if (builtIn) answer(bot, event, () => builtIn(bot, words, event));
  else if (own) {
    answer(bot, event, () => ({
      text: fillPlaceholders(own.response, { user: mentionOf(bot.service, senderUserId) }),
      mentions: own.response.includes("{user}") ? [senderUserId] : [],
    }));
  }
}

function reasonIn(event: EventRecord): string {
  // A message without a command, or with another one, gives an empty reason. Somebody who edits
  // "!afk lunch" into "Bye" stays away, with no reason told.
  const { name, words = "" } = commandIn(event) ?? {};
  return name === "afk" ? cutText(words, LONGEST_REASON) : "";
}

/** Whoever mentions them is told what the message says now. */
export function followReason(service: Service, message: EventRecord): void {
  const away = awayTable(service).find(({ toldIn }) => toldIn === message.id);
  if (away) awayTable(service).update(away.id, { reason: reasonIn(message) });
}

function tellWhoIsAway(bot: BotAtWork, event: EventRecord): void {
  const { service, orgId } = bot;
  // Any message ends its sender's absence, whether or not it has a command.
  awayTable(service).remove(`${orgId}:${event.senderUserId}`);
  const away = namedIn(event).flatMap((userId) => awayTable(service).get(`${orgId}:${userId}`) ?? []);
  for (const { userId, reason } of away) {
    // An empty reason is filtered out together with its colon: "Ben is away: lunch", but "Ben is
    // away".
    const write = () => [`${nameIn(service, orgId, userId)} is away`, reason].filter(Boolean).join(": ");
    answer(bot, event, write, userId);
  }
}

function pick(options: readonly string[]): string {
  // The list must have an entry, since randomInt throws when its limit is 0. That is why "choose"
  // counts its options first.
  return options[randomInt(options.length)] ?? "";
}

/** Such as "2d6", or "20" for one die with so many sides. */
function roll(words: string): string {
  // "2d6" gives 2 and 6, while "20" and "d20" leave the count at 1. No words at all, or words that
  // don't fit the pattern, give one die with six sides.
  const [, count = "1", sides = "6"] = /^(?:(\d{1,2})?d)?(\d{1,4})$/i.exec(words || "6") ?? [];
  const dice = Number(count);
  const highest = Number(sides);
  // The pattern lets through more than is rolled, such as "0d6", "21d6", "d1" or "d1001", and
  // these get the hint instead.
  if (dice < 1 || dice > MOST_DICE || highest < 2 || highest > MOST_SIDES) {
    return `I roll up to ${MOST_DICE} dice with up to ${MOST_SIDES} sides: !roll 2d6`;
  }
  // randomInt leaves out its upper limit, so six sides give 0 to 5 and the added 1 makes that 1 to
  // 6. Rolls of 3 and 4 read "3 + 4 = 7".
  const rolled = Array.from({ length: dice }, () => randomInt(highest) + 1);
  const sum = rolled.reduce((total, one) => total + one, 0);
  return dice === 1 ? `🎲 ${sum}` : `🎲 ${rolled.join(" + ")} = ${sum}`;
}
