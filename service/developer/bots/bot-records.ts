/** The bots that people make: each is a user of its own, as which its maker's program speaks. */
import type { BotCategory } from "../../../contract/bots/bot-categories";
import { removeUser } from "../../accounts/users";
import { ApiFailure, unlessRefused } from "../../failure";
import type { Call } from "../../http";
import { checkMayBeHeard } from "../../rights/holds";
import { digest } from "../../secrets";
import type { Service } from "../../service";
import type { BotCommand } from "./command-form";

export interface OwnBotRecord {
  /** The user's as which it speaks. */
  id: string;
  ownerId: string;
  /** Whether others than its maker may add it to their communities. */
  isPublic: boolean;
  /** As a digest: it is told once, and nobody can read it again. */
  token: string;
  tokenRotatedAt: number;
  commands: readonly BotCommand[];
  /** Null until its maker has written something for the directory. */
  listing: BotListingRecord | null;
}

export interface BotListingRecord {
  listed: boolean;
  category: BotCategory;
  description: string;
  listedAt: number | null;
  updatedAt: number;
}

export function ownBotTable({ store }: Pick<Service, "store">) {
  return store.table<OwnBotRecord>("own_bots");
}

/** The bot whose program asks. */
export function signedInBot(service: Service, call: Call): OwnBotRecord {
  const token = /^Bot (\S+)$/i.exec(call.request.headers.authorization ?? "")?.[1];
  const [bot] = token === undefined ? [] : ownBotTable(service).listBy("token", digest(token));
  if (bot) return bot;
  const message = 'Send the header "Authorization: Bot" with the bot\'s newest token behind it.';
  throw new ApiFailure(401, "unauthorized", message);
}

/**
 * Whether a bot's maker may be heard in a community. It decides for that one alone: anybody can add a public bot to a
 * community of their own and ban its maker there.
 */
export function isMakerHeard(service: Service, orgId: string | null, { ownerId }: OwnBotRecord): boolean {
  return unlessRefused(() => checkMayBeHeard(service, orgId, ownerId)) !== null;
}

/** For an account that ends: a bot's own, or its maker's. */
export function forgetOwnBots(service: Service, userId: string): void {
  const bots = ownBotTable(service);
  bots.remove(userId);
  for (const { id } of bots.listBy("ownerId", userId)) removeUser(service, id);
}
