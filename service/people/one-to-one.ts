/**
 * Whether somebody may say something that one other person alone would hear of. It is the same right in a direct
 * conversation and in a group of two, for a word as for a call.
 */
import { ApiFailure } from "../failure";
import { otherInDirect } from "../rights/direct";
import { checkMayBegin } from "../rights/holds";
import type { ConversationRecord } from "../rights/records";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { hasAnswered, takesPart } from "./contacts";
import { wayTo } from "./messaging-privacy";

export function checkMayAsk(service: Service, userId: string, otherId: string): void {
  checkMayBegin(service, userId, otherId);
  if (wayTo(service, otherId, userId) === "none") throw notConnected(service, otherId);
}

function notConnected(service: Service, userId: string): ApiFailure {
  const name = service.users.get(userId)?.displayName;
  const message = `${name} only accepts messages from people they're connected with.`;
  return new ApiFailure(403, "requests_not_allowed", message);
}

/**
 * For a group of two, where each word is for the other alone: it takes what a direct message takes, and can't hold the wish
 * to write.
 */
export function checkMayPair(service: Service, userId: string, otherId: string): void {
  if (hasAnswered(service, otherId, userId)) return;
  checkMayBegin(service, userId, otherId);
  if (wayTo(service, otherId, userId) !== "direct") throw notConnected(service, otherId);
}

/**
 * For whatever somebody says or shows, or the call that they begin, where one person alone would hear of it. A group may have
 * become so small since, and a direct conversation may have been opened before it was held up.
 */
export function checkMayReachAlone(
  service: Service,
  { id, type, openedBy }: ConversationRecord,
  userId: string,
): void {
  if (type === "DM" && openedBy) checkMayAsk(service, userId, otherInDirect(id, userId) ?? "");
  if (type !== "GROUP") return;
  const [first, second, ...others] = placeTables(service).membersOf.list(
    { conversationId: id },
    { limit: 3 },
  );
  if (!first || !second || others.length > 0) return;
  const other = first.userId === userId ? second : first;
  if (!takesPart(other)) checkMayPair(service, userId, other.userId);
}
