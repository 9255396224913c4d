/** Making bots, and what their makers do with them. A token is told once and never again. */
import * as v from "valibot";
import { signedInUser } from "../../accounts/sessions";
import { removeUser } from "../../accounts/users";
import { addBotUser } from "../../bots/bot-users";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { visibleName } from "../../names";
import { announcePerson } from "../../people/announce";
import { checkMayBeHeard } from "../../rights/holds";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import { digest, newToken } from "../../secrets";
import type { Service } from "../../service";
import { type OwnBotRecord, ownBotTable } from "./bot-records";

const MOST_BOTS = 5;

const name = v.pipe(visibleName, v.maxLength(80));
const newBotBody = v.object({ name });
/**
 * A field that is left out stays as it is; neither has a default, so that absence can be told from
 * a value.
 */
const changesBody = v.object({ name: v.optional(name), public: v.optional(v.boolean()) });

export function ownBotRoutes(service: Service): Routes {
  const bots = ownBotTable(service);
  return {
    "GET /v2/developer/bots": (call) => {
      const { user } = signedInUser(service, call);
      const own = bots.listBy("ownerId", user.id);
      return { bots: own.map((bot) => describe(service, bot)), limit: MOST_BOTS };
    },

    "POST /v2/developer/bots": async (call) => {
      const body = await call.json(newBotBody);
      const { user } = signedInUser(service, call);
      // Counted after the body has arrived, with nothing awaited before the new bot is stored, so
      // two requests at once can't both take the last place. With four bots a fifth is made; with
      // five it is refused.
      if (bots.listBy("ownerId", user.id).length >= MOST_BOTS) {
        const message = `You can have up to ${MOST_BOTS} bots.`;
        throw new ApiFailure(403, "limit_reached", message, { limit: MOST_BOTS });
      }
      const { token, kept } = newBotToken(service);
      // A bot is a user and a record under the same id. Both are made in one group, as most of
      // this code needs the two together.
      const bot = service.store.together(() => {
        const { id } = addBotUser(service, body.name);
        // A new bot starts private, without commands and unlisted, with only the digest of its
        // token in the record.
        return bots.put({ id, ownerId: user.id, isPublic: false, commands: [], listing: null, ...kept });
      });
      return { bot: describe(service, bot), token };
    },

    "PATCH /v2/developer/bots/:bot": async (call) => {
      const changes = await call.json(changesBody);
      const { id, isPublic, ownerId } = ownBot(service, call);
      // Only a new name is held to this, because others read it; switching between public and
      // private isn't.
      if (changes.name !== undefined) checkMayBeHeard(service, null, ownerId);
      const changed = service.store.together(() => {
        if (changes.name !== undefined) service.users.update(id, { displayName: changes.name });
        // The fallback applies only when the field was left out; an explicit false is kept and
        // makes the bot private.
        return bots.update(id, { isPublic: changes.public ?? isPublic });
      });
      // Comes after the change is stored, and only for names, since making a bot public or private
      // alters nothing that this announces.
      if (changes.name !== undefined) announcePerson(service, id);
      return { bot: describe(service, changed) };
    },

    "DELETE /v2/developer/bots/:bot": (call) => {
      // ownBot runs first and throws for anybody but the maker, so no other account can be removed
      // by putting its id in the path.
      removeUser(service, ownBot(service, call).id);
      return { ok: true };
    },

    "POST /v2/developer/bots/:bot/token": (call) => {
      const { id } = ownBot(service, call);
      const { token, kept } = newBotToken(service);
      // Overwrites the one digest in the record, so the token before it no longer matches. Name,
      // commands and listing stay.
      return { bot: describe(service, bots.update(id, kept)), token };
    },
  };
}

/** Others learn nothing of it here, not even whether it exists. */
export function ownBot(service: Service, call: Call): OwnBotRecord {
  const { user } = signedInUser(service, call);
  const bot = ownBotTable(service).get(call.param("bot"));
  // For an unknown bot this compares undefined with the user's id, so it falls through to the same
  // failure as somebody else's bot.
  if (bot?.ownerId === user.id) return bot;
  throw new ApiFailure(404, "not_found", "That bot isn't there any more.");
}

/**
 * The plain token goes to the caller alone, to be told in that one response; "kept" is the part
 * meant for the record.
 */
function newBotToken(service: Service) {
  const token = `vtb_${newToken()}`;
  return { token, kept: { token: digest(token), tokenRotatedAt: service.now() } };
}

/**
 * Bots join communities as users do, so their memberships are counted by user id.
 */
export function countCommunities(service: Service, { id }: OwnBotRecord): number {
  return orgTables(service).orgsOf.count({ userId: id });
}

/**
 * The names come from the user record. Where that is missing they are undefined, and JSON leaves
 * them out.
 */
function describe(service: Service, bot: OwnBotRecord) {
  const user = service.users.get(bot.id);
  return {
    id: bot.id,
    username: user?.username,
    displayName: user?.displayName,
    public: bot.isPublic,
    createdAt: user?.createdAt,
    tokenRotatedAt: bot.tokenRotatedAt,
    commands: bot.commands.length,
    communities: countCommunities(service, bot),
  };
}
