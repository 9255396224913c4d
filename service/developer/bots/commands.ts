/** Slash commands: bots register them, and people see those of the bots that are with them in a channel. */
import { isDeepStrictEqual } from "node:util";
import { signedInUser } from "../../accounts/sessions";
import { membershipOf, visibleConversation } from "../../rights/access";
import { checkMayBeHeard } from "../../rights/holds";
import { Standings } from "../../rights/standing";
import { placeTables } from "../../rights/tables";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { isMakerHeard, type OwnBotRecord, ownBotTable, signedInBot } from "./bot-records";
import { commandsBody } from "./command-form";

export function commandRoutes(service: Service): Routes {
  return {
    "PUT /v2/bot/commands": async (call) => {
      const { commands } = await call.json(commandsBody);
      const bot = signedInBot(service, call);
      // Programs register the same again at each of their starts.
      if (!isDeepStrictEqual(commands, bot.commands)) checkMayBeHeard(service, null, bot.ownerId);
      return { commands: ownBotTable(service).update(bot.id, { commands }).commands };
    },

    "GET /v1/orgs/:org/commands": (call) => {
      const { user } = signedInUser(service, call);
      const channelId = call.url.searchParams.get("channelId") ?? "";
      const { conversation } = visibleConversation(service, channelId, user.id);
      const { orgId } = conversation;
      if (orgId !== call.param("org")) return { commands: [] };
      return { commands: botsWithin(service, channelId).flatMap((bot) => describe(service, orgId, bot)) };
    },
  };
}

/** Those that are in a channel and have something to offer there, the first to come first. */
function botsWithin(service: Service, channelId: string): OwnBotRecord[] {
  return ownBotTable(service).filter((bot) => bot.commands.length > 0 && isWithin(service, bot, channelId));
}

/** A bot can be in a channel that it doesn't see any more, as can everybody. */
export function isWithin(service: Service, { id }: OwnBotRecord, channelId: string): boolean {
  const member = membershipOf(service, channelId, id);
  const channel = member && placeTables(service).conversations.get(channelId);
  return channel !== undefined && new Standings(service, id).sees(channel, member);
}

/** Where its maker is kept quiet, a bot keeps its commands: what people type for it would else be read by everybody. */
function describe(service: Service, orgId: string, bot: OwnBotRecord) {
  const { id: botId, commands } = bot;
  const user = service.users.get(botId);
  if (!user) return [];
  const isHeard = isMakerHeard(service, orgId, bot);
  const described = <T extends { description: string }>(one: T) =>
    isHeard ? one : { ...one, description: "" };
  const { username: botUsername, displayName: botDisplayName } = user;
  return commands.map((command) => {
    const options = command.options.map(described);
    return { ...described(command), options, botId, botUsername, botDisplayName };
  });
}
