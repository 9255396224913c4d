/** What is being given away, in the channels that the visitor could open. */
import { ENTRY_EMOJI, giveawayTables } from "../bot-records/giveaways";
import { conversationTables } from "../conversations/tables";
import { isDeafTo } from "../people/reach";
import type { Service } from "../service";
import type { Visitor } from "./visitor";

export function describeGiveaways(service: Service, { org, userId, channels }: Visitor) {
  const { changesOf, messages } = conversationTables(service);
  // Holds the channels that this visitor can open, so giveaways elsewhere aren't given away by
  // their titles.
  const open = new Set(channels.map(({ id }) => id));
  // A giveaway has the id of its message, so one lookup tells whether that message still stands. A
  // missing message counts as deleted, and one that the visitor is deaf to hides its giveaway.
  const isHeard = (id: string) => {
    const message = messages.get(id);
    return message?.deleted === false && !isDeafTo(service, userId, message);
  };
  return giveawayTables(service)
    .giveawaysIn.list({ orgId: org.id }, { after: { endsAt: service.now() } })
    .filter(({ id, isRunning, channelId }) => isRunning && open.has(channelId) && isHeard(id))
    .map(({ id, title, endsAt }) => {
      // Entrants are counted from the entry reactions on the giveaway's message.
      return {
        id,
        title,
        endsAt,
        entrants: changesOf.count({ target: id, kind: `reaction ${ENTRY_EMOJI}` }),
      };
    });
}
