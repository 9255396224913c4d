/** What is being given away, in the channels that the visitor could open. */
import { ENTRY_EMOJI, giveawayTables } from "../bot-records/giveaways";
import { conversationTables } from "../conversations/tables";
import type { Service } from "../service";
import type { Visitor } from "./visitor";

export function describeGiveaways(service: Service, { org, channels }: Visitor) {
  const { changesOf } = conversationTables(service);
  const open = new Set(channels.map(({ id }) => id));
  return giveawayTables(service)
    .giveawaysIn.list({ orgId: org.id }, { after: { endsAt: service.now() } })
    .filter(({ isRunning, channelId }) => isRunning && open.has(channelId))
    .map(({ id, title, endsAt }) => {
      return {
        id,
        title,
        endsAt,
        entrants: changesOf.count({ target: id, kind: `reaction ${ENTRY_EMOJI}` }),
      };
    });
}
