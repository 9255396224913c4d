/** The public directory of bots, and how their makers get them into it. */
import * as v from "valibot";
import {
  BOT_CATEGORIES,
  BOT_DIRECTORY_SORTS,
  type BotDirectorySort,
  LONGEST_BOT_DESCRIPTION,
  LONGEST_BOT_SEARCH,
} from "../../../contract/bots/bot-categories";
import { everyWordFinder } from "../../../contract/text/searching";
import type { UserRecord } from "../../accounts/records";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import { pageOf, wordsOf } from "../../list-queries";
import { checkMayBeHeard } from "../../rights/holds";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { type BotListingRecord, type OwnBotRecord, ownBotTable } from "./bot-records";
import { countCommunities, ownBot } from "./own-bots";

const PAGE = 24;

/**
 * The description is trimmed before it is measured, and its length is counted in code points: an
 * emoji that takes two UTF-16 units counts as one.
 */
const listingBody = v.object({
  listed: v.boolean(),
  category: v.picklist(BOT_CATEGORIES),
  description: v.pipe(
    v.string(),
    v.trim(),
    v.check((text) => [...text].length <= LONGEST_BOT_DESCRIPTION),
  ),
});

export function botDirectoryRoutes(service: Service): Routes {
  const bots = ownBotTable(service);
  return {
    "GET /v2/developer/bots/:bot/listing": (call) => ({ listing: describeListing(ownBot(service, call)) }),

    "PUT /v2/developer/bots/:bot/listing": async (call) => {
      const wanted = await call.json(listingBody);
      const { id, ownerId, isPublic, listing } = ownBot(service, call);
      // Only being listed is held to this check. A maker who may not be heard can still take a bot
      // out of the directory.
      if (wanted.listed) checkMayBeHeard(service, null, ownerId);
      // True for a bot without a listing and for one that was taken out before. Changing the text
      // of a bot that is already listed isn't new, so it skips the check for being public and
      // keeps its date.
      const isNew = wanted.listed && !listing?.listed;
      if (isNew && !isPublic) {
        throw new ApiFailure(
          409,
          "bot_private",
          "Make the bot public first: only public bots can be listed.",
        );
      }
      const now = service.now();
      // Listed at 1000 and edited at 2000, a bot keeps 1000. Taken out at 3000 it gets null, and
      // listed again at 4000 it starts over with 4000, so it counts as new once more.
      const listedAt = isNew ? now : (listing?.listedAt ?? null);
      const kept = { ...wanted, listedAt: wanted.listed ? listedAt : null, updatedAt: now };
      return { listing: describeListing(bots.update(id, { listing: kept })) };
    },

    "GET /v1/bot-directory": (call) => {
      signedInUser(service, call);
      const query = call.url.searchParams;
      const words = wordsOf(query, LONGEST_BOT_SEARCH);
      // A missing category arrives as null and means all of them; a category that doesn't exist
      // finds nothing rather than failing.
      const found = findListed(service, words, query.get("category"));
      const sort = query.get("sort") ?? "";
      // Own keys only, so that a word such as "toString", which every object inherits, isn't taken
      // for a sort. Whatever is unknown falls back to most_used.
      const order = Object.hasOwn(BOT_DIRECTORY_SORTS, sort) ? (sort as BotDirectorySort) : "most_used";
      // The id settles ties, so that the order is the same at each request. Without it, bots that
      // compare as equal could change places between two pages and be shown twice or not at all.
      // The array is a fresh one, so sorting it in place leaves the table alone.
      found.sort((one, other) => ORDERS[order](one, other) || one.bot.id.localeCompare(other.bot.id));
      const { items, nextCursor } = pageOf(found, query, PAGE);
      return {
        bots: items.map((listed) => describeListed(service, listed)),
        nextCursor,
        categories: BOT_CATEGORIES,
      };
    },
  };
}

/**
 * What filtering, sorting and describing need of one bot, gathered once so that the comparisons do
 * no lookups.
 */
interface Listed {
  bot: OwnBotRecord;
  listing: BotListingRecord;
  user: UserRecord;
  installCount: number;
}

const byName = (one: Listed, other: Listed) => one.user.displayName.localeCompare(other.user.displayName);

/**
 * Among equally used bots the name decides: with counts 3, 1 and 3 the two with 3 come first, in
 * the order of their names.
 */
const ORDERS: Readonly<Record<BotDirectorySort, (one: Listed, other: Listed) => number>> = {
  most_used: (one, other) => other.installCount - one.installCount || byName(one, other),
  newest: (one, other) => (other.listing.listedAt ?? 0) - (one.listing.listedAt ?? 0),
  a_z: byName,
};

/** A bot that has been made private stays away until it is public again. */
function findListed(service: Service, words: string, category: string | null): Listed[] {
  const isFound = everyWordFinder(words);
  return ownBotTable(service)
    .filter(({ isPublic, listing }) => isPublic && listing?.listed === true)
    .flatMap((bot) => {
      const { listing } = bot;
      const user = service.users.get(bot.id);
      // An empty array makes flatMap drop the bot. Communities are counted only for those that
      // pass both this and the search.
      if (!listing || !user || (category !== null && listing.category !== category)) return [];
      if (!isFound(user.displayName, user.username, listing.description)) return [];
      return { bot, listing, user, installCount: countCommunities(service, bot) };
    });
}

/**
 * A bot without a listing gets the same fields as one with it, so the maker's form needs no case
 * of its own. Whether it is public comes from the bot, not from the listing.
 */
function describeListing({ listing, isPublic }: OwnBotRecord) {
  const none = { listed: false, category: "other", description: "", listedAt: null, updatedAt: null };
  return { ...(listing ?? none), public: isPublic };
}

/**
 * Of each command only name and description are told here; its options are left out.
 */
function describeListed(service: Service, { bot, listing, user, installCount }: Listed) {
  const { id, username, displayName } = user;
  const { category, description, listedAt } = listing;
  return {
    id,
    username,
    displayName,
    description,
    category,
    installCount,
    commands: bot.commands.map((command) => ({ name: command.name, description: command.description })),
    owner: describeOwner(service, bot),
    listedAt,
  };
}

/**
 * Null where the owner's account can't be found, so callers must allow for a bot without an owner
 * to show.
 */
export function describeOwner({ users }: Service, { ownerId }: OwnBotRecord) {
  const owner = users.get(ownerId);
  return owner ? { id: owner.id, username: owner.username } : null;
}
