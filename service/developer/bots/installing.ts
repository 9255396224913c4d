/** Bots in communities: whoever looks after one adds them by their id, and removes them. */
import * as v from "valibot";
import type { UserRecord } from "../../accounts/records";
import { signedInUser } from "../../accounts/sessions";
import { isBot } from "../../bots/bot-users";
import { mayEdit } from "../../bots/official/setting-up";
import { joinOrg } from "../../communities/membership";
import { ApiFailure } from "../../failure";
import { log } from "../../rights/activity-log";
import { announceOrg, leaveOrg } from "../../rights/org-members";
import { isBanned } from "../../rights/sanctions";
import { orgMemberId } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { type OwnBotRecord, ownBotTable } from "./bot-records";
import { describeOwner } from "./directory";

const installBody = v.object({ botId: v.string() });

export function installingRoutes(service: Service): Routes {
  // Holds the members of all communities; orgMemberId joins community and user into the key.
  const { members } = orgTables(service);
  return {
    "GET /v2/bots/:bot": (call) => {
      const { user } = signedInUser(service, call);
      return { bot: describe(service, offeredBot(service, call.param("bot"), user.id)) };
    },

    "POST /v1/orgs/:org/bots": async (call) => {
      const { botId } = await call.json(installBody);
      // Comes after the body has been awaited, and nothing is awaited from here on, so the right
      // to edit still holds when the bot joins.
      const { org, userId } = mayEdit(service, call);
      // The bot is judged by who adds it, so makers can bring their own private bot into a
      // community they look after, while others there can't.
      const offered = offeredBot(service, botId, userId);
      const answer = { bot: describe(service, offered) };
      // Adding a bot that is there already is no failure. It returns before the log and the
      // announcement, so a repeated request leaves no second trace.
      if (members.get(orgMemberId(org.id, botId))) return { ...answer, installed: false };
      if (isBanned(service, "bans", org.id, botId)) {
        throw new ApiFailure(403, "banned", "This bot is banned here. Unban it first.");
      }
      // Joining and its log entry are grouped into one change of the store; the announcement
      // follows only once that is done.
      service.store.together(() => {
        joinOrg(service, org, { userId: botId });
        log(service, org.id, userId, { action: "org.bot", detail: `${offered.user.displayName} · added` });
      });
      announceOrg(service, org.id);
      return { ...answer, installed: true };
    },

    // Also the service's own bots: each is on for as long as it is a member.
    "DELETE /v1/orgs/:org/bots/:bot": (call) => {
      const { org, userId } = mayEdit(service, call);
      const botId = call.param("bot");
      // People are members too, and this route must not remove them: the id of a person gives
      // undefined here and ends in the same 404 as an absent bot.
      const bot = isBot(service, botId) ? service.users.get(botId) : undefined;
      if (!bot || !members.get(orgMemberId(org.id, botId))) {
        throw new ApiFailure(404, "not_found", "That bot isn't here any more.");
      }
      // The name for the log was read before, so the entry doesn't depend on what leaving does to
      // the records.
      service.store.together(() => {
        leaveOrg(service, org.id, botId);
        log(service, org.id, userId, { action: "org.bot", detail: `${bot.displayName} · removed` });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },
  };
}

/**
 * Two records under the same id: one holds owner, visibility and commands, the other the names.
 */
interface OfferedBot {
  bot: OwnBotRecord;
  user: UserRecord;
}

/** To others than its maker a private bot doesn't exist. */
function offeredBot(service: Service, botId: string, userId: string): OfferedBot {
  const bot = ownBotTable(service).get(botId);
  const user = service.users.get(botId);
  // A bot that is missing and one that is private give the same answer, so trying out ids doesn't
  // reveal private bots.
  if (bot && user && (bot.isPublic || bot.ownerId === userId)) return { bot, user };
  throw new ApiFailure(
    404,
    "not_found",
    "There's no public bot with that ID. Check it with the bot's maker.",
  );
}

/**
 * Here commands is only their number, unlike in the directory, which names each.
 */
function describe(service: Service, { bot, user }: OfferedBot) {
  const { id, username, displayName } = user;
  const { isPublic, commands } = bot;
  const owner = describeOwner(service, bot);
  return { id, username, displayName, public: isPublic, owner, commands: commands.length };
}
