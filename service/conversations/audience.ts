/** Who hears of what somebody sends. */
import { blockedBy } from "../people/block-records";
import { deafTo, mayReach, type Said } from "../people/reach";
import { memberIdsOf, membershipOf } from "../rights/access";
import { otherInDirect } from "../rights/direct";
import { dismissGuests } from "../rights/guests";
import type { ConversationRecord } from "../rights/records";
import type { Service } from "../service";
import { isShownTo } from "./first-message";

export interface Audience {
  /** The sender, when it stays with them; nobody is told that they are blocked or declined. */
  onlyFor: string | null;
  userIds: readonly string[];
}

/** What is for all reaches those as well who have blocked the sender. */
export function audienceOf(
  service: Service,
  conversation: ConversationRecord,
  said: Said,
  isForAll = false,
): Audience {
  const { senderUserId: senderId } = said;
  const alone = { onlyFor: senderId, userIds: [senderId] };
  if (conversation.type === "DM") {
    const other = otherInDirect(conversation.id, senderId);
    const isRefused = other !== null && membershipOf(service, conversation.id, other)?.isHidden;
    if (other === null || isRefused || !mayReach(service, senderId, other)) return alone;
    return { onlyFor: null, userIds: [senderId, other] };
  }
  if (conversation.type === "CHANNEL") dismissGuests(service);
  const deaf = isForAll ? new Set() : deafTo(service, said);
  return { onlyFor: null, userIds: memberIdsOf(service, conversation.id).filter((id) => !deaf.has(id)) };
}

/** For what people show by the way: that they have read, or that they write. Nobody whom they have blocked learns of it. */
export function audienceInPassing(
  service: Service,
  conversation: ConversationRecord,
  senderId: string,
): Audience {
  const { onlyFor, userIds } = audienceOf(service, conversation, { senderUserId: senderId });
  const blocked = blockedBy(service, senderId);
  const meant = userIds.filter((id) => !blocked.has(id) && isShownTo(conversation, id));
  return meant.some((id) => id !== senderId)
    ? { onlyFor, userIds: meant }
    : { onlyFor: senderId, userIds: [senderId] };
}
