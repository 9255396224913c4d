/** What the user builds on the service: bots, and apps that people sign in to. Secrets are told once and kept nowhere. */
import * as v from "valibot";
import { BOT_CATEGORIES, type BotCategory } from "../../../contract/bots/bot-categories";
import {
  enumOrUnknown,
  integer,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import { ApiError, type ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { errorMessageOr } from "../../application/readable-error";

/**
 * The bot as its owner sees it, read from one shape by listing, creating, updating and resetting
 * alike, so a field changed here changes what those four calls expect. It has no token field: a
 * token comes beside a bot, never inside one.
 */
const DeveloperBot = record({
  id: v.string(),
  username: shownName,
  displayName: shownName,
  public: v.boolean(),
  createdAt: v.number(),
  tokenRotatedAt: v.number(),
  commands: integer,
  communities: integer,
});
export type DeveloperBot = v.InferOutput<typeof DeveloperBot>;

const BotsAnswer = record({ bots: v.array(DeveloperBot), limit: integer });
const BotAnswer = record({ bot: DeveloperBot });
/**
 * Shared by making a bot and resetting its token, the two calls whose answer carries the token in
 * plain.
 */
const TokenAnswer = record({ bot: DeveloperBot, token: v.string() });

export function listDeveloperBots({ api }: ApiOwner) {
  return api.json("GET", "/v2/developer/bots", BotsAnswer);
}

/**
 * Hands back the whole answer and not just the bot, because the token is nowhere else: a caller
 * who drops it has to reset it to get another. The name is trimmed but not checked, so a name of
 * spaces goes out empty.
 */
export function createDeveloperBot({ api }: ApiOwner, name: string) {
  return api.json("POST", "/v2/developer/bots", TokenAnswer, { body: { name: name.trim() } });
}

export async function updateDeveloperBot(
  { api }: ApiOwner,
  botId: string,
  changes: { public: boolean } | { name: string },
): Promise<DeveloperBot> {
  // The changes go out just as given, so a new name has to be trimmed by the caller.
  return (await api.json("PATCH", path`/v2/developer/bots/${botId}`, BotAnswer, { body: changes })).bot;
}

export async function deleteDeveloperBot({ api }: ApiOwner, botId: string): Promise<void> {
  await api.call("DELETE", path`/v2/developer/bots/${botId}`);
}

export function resetDeveloperBotToken({ api }: ApiOwner, botId: string) {
  return api.json("POST", path`/v2/developer/bots/${botId}/token`, TokenAnswer);
}

/**
 * Turns a failed creation into words for the user. A limit_reached error with details { limit: 3 }
 * gives "You can have 3 bots at most. Delete one first."; anything else goes to errorMessageOr
 * with a general sentence to fall back on.
 */
export function botCreateErrorText(error: unknown): string {
  const limit =
    error instanceof ApiError && error.code === "limit_reached"
      ? v.safeParse(record({ limit: v.number() }), error.details)
      : null;
  // Details that don't hold a number fail the parse without throwing, so even a limit_reached
  // error can end in the general words below.
  if (limit?.success) return `You can have ${limit.output.limit} bots at most. Delete one first.`;
  return errorMessageOr(error, "Couldn't make the bot. Try again.");
}

/**
 * A category this client doesn't know is read as "unknown" instead of spoiling the answer, and a
 * missing description becomes an empty one.
 */
const BotListing = record({
  listed: v.boolean(),
  category: enumOrUnknown(BOT_CATEGORIES),
  description: v.optional(shownWords, ""),
  listedAt: orNull(v.number()),
  updatedAt: orNull(v.number()),
  public: v.boolean(),
});
export type BotListing = v.InferOutput<typeof BotListing>;
const ListingAnswer = record({ listing: BotListing });

export async function fetchBotListing({ api }: ApiOwner, botId: string): Promise<BotListing> {
  return (await api.json("GET", path`/v2/developer/bots/${botId}/listing`, ListingAnswer)).listing;
}

export async function saveBotListing(
  { api }: ApiOwner,
  botId: string,
  listing: { listed: boolean; category: BotCategory; description: string },
): Promise<BotListing> {
  // The trimmed text goes into a copy, so the caller's listing stays as it was. Its category must
  // be a BotCategory, so whoever edits a listing read as "unknown" has to settle on a known one
  // before saving.
  const body = { ...listing, description: listing.description.trim() };
  return (await api.json("PUT", path`/v2/developer/bots/${botId}/listing`, ListingAnswer, { body })).listing;
}

const DeveloperApp = record({
  /** Also what the app calls itself by. */
  id: v.string(),
  name: shownName,
  redirectUris: v.array(v.string()),
  createdAt: v.number(),
  updatedAt: v.number(),
  secretRotatedAt: v.number(),
});
export type DeveloperApp = v.InferOutput<typeof DeveloperApp>;

const AppsAnswer = record({ apps: v.array(DeveloperApp) });
const AppAnswer = record({ app: DeveloperApp });
const SecretAnswer = record({ app: DeveloperApp, clientSecret: v.string() });

export async function listDeveloperApps({ api }: ApiOwner): Promise<DeveloperApp[]> {
  return (await api.json("GET", "/v2/developer/apps", AppsAnswer)).apps;
}

export function createDeveloperApp({ api }: ApiOwner, name: string, redirectUris: readonly string[]) {
  // The addresses aren't looked at here: validateRedirectUris is what checks typed ones and gives
  // the list to send.
  return api.json("POST", "/v2/developer/apps", SecretAnswer, { body: { name: name.trim(), redirectUris } });
}

/**
 * Takes the full list, addresses that stay as well as new ones, and returns the app as the server
 * now has it.
 */
export async function updateDeveloperApp(
  { api }: ApiOwner,
  appId: string,
  changes: { redirectUris: readonly string[] },
): Promise<DeveloperApp> {
  return (await api.json("PATCH", path`/v2/developer/apps/${appId}`, AppAnswer, { body: changes })).app;
}

export async function deleteDeveloperApp({ api }: ApiOwner, appId: string): Promise<void> {
  await api.call("DELETE", path`/v2/developer/apps/${appId}`);
}

export function rotateDeveloperAppSecret({ api }: ApiOwner, appId: string) {
  return api.json("POST", path`/v2/developer/apps/${appId}/secret`, SecretAnswer);
}
