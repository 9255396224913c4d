/** The service's own bots as each community has set them up. */
import type { Capability } from "../rights/capabilities";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

/** In the order in which they are listed. */
export const OFFICIAL_BOTS = [
  "welcomer",
  "helper",
  "levels",
  "logger",
  "starboard",
  "giveaways",
  "wordy",
  "alerts",
  "tickets",
] as const;
export type OfficialBot = (typeof OFFICIAL_BOTS)[number];

export interface OfficialBotRecord {
  /** The community's and the bot's. */
  id: string;
  orgId: string;
  key: OfficialBot;
  /** The user as which it speaks. It has one from the first time it is turned on. */
  userId: string | null;
  /** What the community calls it. */
  name: string | null;
  /** Null until somebody saves some. */
  settings: Readonly<Record<string, unknown>> | null;
  /** The roles that it gives, with what whoever chose each held then. */
  givableRoles?: Readonly<Record<string, readonly Capability[]>>;
  updatedAt: number;
}

export function officialBotTable({ store }: Pick<Service, "store">) {
  return store.table<OfficialBotRecord>("official_bots");
}

export function officialBot(
  service: Pick<Service, "store">,
  orgId: string,
  key: OfficialBot,
): OfficialBotRecord | undefined {
  return officialBotTable(service).get(`${orgId}:${key}`);
}

/** A bot is on for as long as it is a member: whoever removes it turns it off. */
export function isOn(
  service: Pick<Service, "store">,
  bot: OfficialBotRecord | undefined,
): bot is OfficialBotRecord & { userId: string } {
  if (!bot?.userId) return false;
  return orgTables(service).members.get(orgMemberId(bot.orgId, bot.userId)) !== undefined;
}
