/** Bots that people have made, for those who look for one for their community. */
import * as v from "valibot";
import {
  BOT_CATEGORIES,
  type BotCategory,
  type BotDirectorySort,
  LONGEST_BOT_SEARCH,
} from "../../../contract/bots/bot-categories";
import {
  enumOrUnknown,
  integer,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import { cutText } from "../../../contract/text/cutting";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";

/**
 * Anchored at both ends, so the whole id has to fit: an empty one, one with a space or dot, or one
 * of 65 characters fails.
 */
export const BOT_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/;

/**
 * Null for a bot whose owner isn't told; both cards then leave the maker out.
 */
const Owner = orNull(record({ id: v.string(), username: shownName }));

/**
 * Here commands is a number, while a directory entry lists the commands themselves.
 */
const PublicBot = record({
  id: v.string(),
  username: shownName,
  displayName: shownName,
  public: v.boolean(),
  owner: Owner,
  commands: integer,
});
export type PublicBot = v.InferOutput<typeof PublicBot>;

/**
 * Description, install count and commands may be missing and become "", 0 and an empty list, so
 * the rows needn't check for them.
 */
const BotDirectoryEntry = record({
  id: v.string(),
  username: shownName,
  displayName: shownName,
  description: v.optional(shownWords, ""),
  category: enumOrUnknown(BOT_CATEGORIES),
  installCount: v.optional(integer, 0),
  commands: v.optional(v.array(record({ name: shownName, description: shownWords })), []),
  owner: Owner,
  listedAt: v.number(),
});
export type BotDirectoryEntry = v.InferOutput<typeof BotDirectoryEntry>;

const DirectoryPage = record({ bots: v.array(BotDirectoryEntry), nextCursor: orNull(v.number()) });

interface BotDirectoryQuery {
  words: string;
  /** Null for all of them. */
  category: BotCategory | null;
  sort: BotDirectorySort;
  cursor: number | null;
}

export function fetchBotDirectory({ api }: ApiOwner, { words, category, sort, cursor }: BotDirectoryQuery) {
  // Trimmed, then cut to the longest search allowed; nothing left becomes null, which keeps q out
  // of the address.
  const q = cutText(words.trim(), LONGEST_BOT_SEARCH) || null;
  // A cursor of 0 is left out just as null is, and so asks for the first page.
  const place = withQuery("/v1/bot-directory", { q, category, sort, cursor: cursor || null });
  return api.json("GET", place, DirectoryPage);
}

export async function fetchBot({ api }: ApiOwner, botId: string): Promise<PublicBot> {
  return (await api.json("GET", path`/v2/bots/${botId}`, record({ bot: PublicBot }))).bot;
}

/** False when the bot was there already. */
export async function installBot({ api }: ApiOwner, orgId: string, botId: string): Promise<boolean> {
  // A false here is a proper answer and not an error; a request that fails rejects instead.
  const answer = record({ installed: v.boolean() });
  return (await api.json("POST", path`/v1/orgs/${orgId}/bots`, answer, { body: { botId } })).installed;
}

export async function uninstallBot({ api }: ApiOwner, orgId: string, botId: string): Promise<void> {
  await api.call("DELETE", path`/v1/orgs/${orgId}/bots/${botId}`);
}
