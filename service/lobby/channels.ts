/** The channels that a front page leads to. */
import { LOBBY_LIMITS } from "../../contract/communities/lobby-records";
import { ticketTables } from "../bot-records/tickets";
import { isKnownTo, liveCallIn } from "../calls/records";
import { conversationTables } from "../conversations/tables";
import { isOpenToAll } from "../rights/open-channels";
import type { ConversationRecord } from "../rights/records";
import type { Service } from "../service";
import { messagesThisWeek } from "./activity";
import { describePeople } from "./people";
import type { Visitor } from "./visitor";

/**
 * Describes where a visitor can go from the front page: main channels and calls that are going on.
 * Both start from the visitor's own channels, so nothing outside of them is named, even if it was
 * picked.
 */
const MOST_FACES = 5;

/** Those that were picked, or else the week's busiest. What somebody needs help with is no place to begin. */
export function describeMainChannels(service: Service, { channels }: Visitor, picked: readonly string[]) {
  // Picks keep their order, and those the visitor doesn't have drop out. If that leaves none, the
  // list is empty; the busiest step in only when nothing was picked.
  const chosen =
    picked.length > 0
      ? picked.flatMap((id) => channels.find((channel) => channel.id === id) ?? [])
      : busiest(service, channels);
  return chosen.map((conversation) => {
    const { id, name, channel } = conversation;
    // A conversation without channel details leaves these three undefined.
    const { kind, voice, format } = channel ?? {};
    const closed = !isOpenToAll(service, conversation);
    return { id, name, kind, closed, voice, format, lastActiveAt: lastActiveAt(service, id) };
  });
}

/**
 * Tickets go first, so their messages aren't counted for nothing. Channels without a message this
 * week drop out too, so a quiet community may get an empty list.
 */
function busiest(service: Service, channels: readonly ConversationRecord[]): ConversationRecord[] {
  const { tickets } = ticketTables(service);
  return channels
    .filter(({ id }) => !tickets.get(id))
    .map((channel) => ({ channel, messages: messagesThisWeek(service, channel.id) }))
    .filter(({ messages }) => messages > 0)
    .sort((one, other) => other.messages - one.messages)
    .slice(0, LOBBY_LIMITS.mainChannels)
    .map(({ channel }) => channel);
}

/**
 * Messages meant for single people don't count here, and a channel without others gives null.
 */
function lastActiveAt(service: Service, conversationId: string): number | null {
  const newest = { limit: 1, descending: true };
  const [last] = conversationTables(service).history.list({ conversationId, onlyFor: null }, newest);
  return last?.serverTs ?? null;
}

export function describeLive(service: Service, { channels, userId }: Visitor) {
  // An empty array drops the channel, and a plain object becomes one entry.
  return channels.flatMap(({ id, name, channel }) => {
    const call = channel?.voice ? liveCallIn(service, id) : undefined;
    if (!call || !isKnownTo(call, userId)) return [];
    // Somebody can be in a call more than once: three participants of two users count as 2. The
    // count covers everybody, the faces at most five.
    const userIds = [...new Set(call.participants.map((participant) => participant.userId))];
    return {
      channelId: id,
      name,
      callId: call.id,
      startedAt: call.createdAt,
      participantCount: userIds.length,
      participants: describePeople(service, userIds.slice(0, MOST_FACES), userId),
    };
  });
}
