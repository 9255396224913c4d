/** Greets who comes into a community, and says goodbye to who leaves. */
import { randomInt } from "node:crypto";
import { withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import type { MessageRecord } from "../../conversations/records";
import { ApiFailure } from "../../failure";
import { countPeople } from "../../rights/org-members";
import { orgTables } from "../../rights/tables";
import { isBot } from "../bot-users";
import { say } from "../speaking";
import { attempt, type BotAtWork, type BotWork } from "./at-work";
import { checkChannel, generalChannel, textChannel } from "./channels";
import { mentionOf, nameIn } from "./commands";
import { whoJoined, whoLeft } from "./log-lines";

export const welcomer: BotWork = {
  notice(bot, line) {
    // whoJoined and whoLeft both read the same log line, and each gives null when the line isn't
    // about that, so one pass through here serves greeting and goodbye alike.
    const joined = whoJoined(line);
    // Who has left again meanwhile would be greeted behind their back.
    const isHere = joined !== null && nameIn(bot.service, bot.orgId, joined) !== null;
    // Bots that join get no greeting. The work is handed to attempt as a callback, so what greet
    // throws comes up there and not here, where it would skip the goodbye part below.
    if (isHere && !isBot(bot.service, joined)) attempt(bot, "Greeting", () => greet(bot, joined));
    const left = whoLeft(line);
    const { goodbye } = settingsOf(bot);
    // Taken from the person's own record: nameIn is what tells above whether somebody is still in
    // the community, so it can't name who has left. Without a name or a written goodbye nothing is
    // said.
    const name = left && bot.service.users.get(left)?.displayName;
    if (name && goodbye) {
      const text = fillPlaceholders(goodbye, { user: name });
      attempt(bot, "Goodbye", () => say(bot.service, bot.userId, channelOf(bot), { text }));
    }
  },

  check(bot) {
    const { channelId, messages, goodbye } = settingsOf(bot);
    const missing = { ok: false, detail: "There is no #general. Pick a channel." };
    const count =
      messages.length === 1 ? "1 greeting is written" : `${messages.length} greetings are written`;
    return [
      checkChannel(bot, "Welcome channel", channelId ?? general(bot), missing),
      { label: "Greetings", ok: true, detail: count },
      { label: "Goodbye", ok: true, detail: goodbye ? "A goodbye is written" : "No goodbye is written" },
    ];
  },
};

const settingsOf = ({ settings }: BotAtWork) => withBotDefaults("welcomer", settings);
const general = ({ service, orgId }: BotAtWork) => generalChannel(service, orgId)?.id ?? null;

/**
 * A picked channel comes before #general. If the picked one is gone, this throws instead of
 * falling back to #general, so a greeting never turns up in a channel that nobody chose.
 */
function channelOf(bot: BotAtWork): string {
  const channelId = settingsOf(bot).channelId ?? general(bot);
  if (channelId !== null && textChannel(bot.service, bot.orgId, channelId)) return channelId;
  throw new ApiFailure(409, "official_bot_channel_invalid", "The welcome channel isn't there. Pick another.");
}

export function greet(bot: BotAtWork, userId: string): MessageRecord {
  const { service, orgId } = bot;
  const { messages } = settingsOf(bot);
  const { orgs } = orgTables(service);
  // The upper bound of randomInt is left out: three messages give 0, 1 or 2. There has to be at
  // least one message, as randomInt throws on a bound of 0.
  const text = fillPlaceholders(messages[randomInt(messages.length)] ?? "", {
    user: mentionOf(service, userId),
    name: nameIn(service, orgId, userId) ?? "",
    server: orgs.get(orgId)?.name ?? "",
    count: countPeople(service, orgId),
  });
  // The newcomer is in the mentions even when the drawn message has no placeholder for them.
  return say(service, bot.userId, channelOf(bot), { text, mentions: [userId] });
}
