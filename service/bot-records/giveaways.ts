/** What is being given away in channels, and what was. */
import type { Service } from "../service";

/** Who reacts with it takes part. */
export const ENTRY_EMOJI = "🎉";

export interface GiveawayRecord {
  /** Of the message that announces it. */
  id: string;
  orgId: string;
  channelId: string;
  title: string;
  winners: number;
  /** Only who holds it can win. */
  requiredRoleId: string | null;
  endsAt: number;
  isRunning: boolean;
  winnerIds: readonly string[];
}

export function giveawayTables({ store }: Pick<Service, "store">) {
  const giveaways = store.largeTable<GiveawayRecord>("giveaways");
  return {
    giveaways,
    giveawaysEnding: giveaways.index("isRunning", "endsAt"),
    giveawaysIn: giveaways.index("orgId", "endsAt"),
    giveawaysInChannel: giveaways.index("channelId", "endsAt"),
  };
}
