/**
 * What somebody who begins afresh doesn't get back. Messages lie readable at the service, so it is here that they stay
 * closed: whoever has come to an account by its mailbox alone never had the keys to them.
 */
import { isPastOpenToAll } from "../rights/open-channels";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { conversationTables, lastSaid } from "./tables";

/** What any newcomer could read stays open, and the rest isn't unread either. */
export function closePast(service: Service, userId: string): void {
  const { placesOf, conversations, members } = conversationTables(service);
  for (const { id, conversationId, readUpTo } of placesOf.list({ userId })) {
    const conversation = conversations.get(conversationId);
    if (!conversation || isPastOpenToAll(service, conversation)) continue;
    const closedUpTo = lastSaid(service, conversationId);
    members.update(id, { closedUpTo, readUpTo: Math.max(readUpTo, closedUpTo) });
  }
  service.users.update(userId, { keysSince: latestIn(service, userId) });
}

/** Once the clock was ahead, what was said before may stand behind the present in the order. */
function latestIn(service: Service, userId: string): number {
  const { channelsOf } = conversationTables(service);
  let latest = service.now();
  for (const { orgId } of orgTables(service).orgsOf.list({ userId })) {
    for (const id of channelsOf.ids({ orgId })) latest = Math.max(latest, lastSaid(service, id));
  }
  return latest;
}
