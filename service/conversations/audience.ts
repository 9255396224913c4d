/** Who hears of what somebody sends. */
import { dismissGuests } from "../communities/guests";
import type { Service } from "../service";
import { memberIdsOf, membershipOf } from "./access";
import { blockersOf, hasBlocked } from "./blocks";
import { otherInDirect } from "./direct";
import type { ConversationRecord } from "./records";

export interface Audience {
  /** The sender, when it stays with them; nobody is told that they are blocked or declined. */
  onlyFor: string | null;
  userIds: readonly string[];
}

export function audienceOf(service: Service, conversation: ConversationRecord, senderId: string): Audience {
  const alone = { onlyFor: senderId, userIds: [senderId] };
  if (conversation.type === "DM") {
    const other = otherInDirect(conversation.id, senderId);
    const isRefused = other !== null && membershipOf(service, conversation.id, other)?.isHidden;
    if (other === null || isRefused || hasBlocked(service, other, senderId)) return alone;
    return { onlyFor: null, userIds: [senderId, other] };
  }
  if (conversation.type === "CHANNEL") dismissGuests(service);
  const blockers = blockersOf(service, senderId);
  return { onlyFor: null, userIds: memberIdsOf(service, conversation.id).filter((id) => !blockers.has(id)) };
}
