/** When many people flood a channel at once, it becomes slow, and stays so until somebody who looks after it changes that. */
import { log } from "../rights/activity-log";
import type { ConversationRecord } from "../rights/records";
import { safetyOf } from "../rights/safety";
import type { Service } from "../service";
import { announceConversation } from "./announce";
import { conversationTables } from "./tables";

/**
 * Both numbers must be reached within the ten seconds: 40 messages from 5 people change nothing,
 * and neither do 29 from 10.
 */
const FLOOD = { messages: 30, people: 6, withinMs: 10_000 };
const LOOKED_THROUGH = 200;
const SLOW_SEC = 5;

/** After each message. */
export function slowFlood(service: Service, { id, orgId, channel }: ConversationRecord): void {
  // A channel that is already this slow or slower is left alone, so a longer wait is never
  // shortened and a lasting flood isn't logged with each message.
  if (!channel || orgId === null || channel.slowmodeSec >= SLOW_SEC) return;
  if (!safetyOf(service, orgId).raidProtection) return;
  const { history, conversations } = conversationTables(service);
  const place = { conversationId: id, onlyFor: null };
  const recent = { after: { serverTs: service.now() - FLOOD.withinMs } };
  if (history.count(place, recent) < FLOOD.messages) return;
  // Only the newest 200 are looked at for their senders.
  const said = history.list(place, { ...recent, limit: LOOKED_THROUGH, descending: true });
  const senders = new Set(said.map(({ senderUserId }) => senderUserId));
  // Bots don't count. A sender who can't be found any more counts as a person.
  const people = [...senders].filter((id) => !service.users.get(id)?.isBot);
  if (people.length < FLOOD.people) return;
  service.store.together(() => {
    conversations.update(id, { channel: { ...channel, slowmodeSec: SLOW_SEC } });
    log(service, orgId, "", { action: "channel.update", target: id, detail: "slow mode by raid protection" });
  });
  announceConversation(service, id);
}
