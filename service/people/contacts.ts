/** Who is near to whom. */
import { cachedByUser } from "../cached-by-user";
import { memberId } from "../rights/access";
import { directId } from "../rights/direct";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { areConnected } from "./friendship-records";
import { communityMates } from "./messaging-privacy";

/**
 * The people with whom somebody shares a conversation, or a community in which neither is a guest. Asked one by one:
 * going through everybody a person knows would take longer.
 */
export function contactsOf(service: Service, userId: string): (otherId: string) => boolean {
  const { conversations, members, placesOf } = placeTables(service);
  const groups = placesOf.list({ userId, type: "GROUP" });
  const isMate = communityMates(service, userId);
  /** Whoever asks to write to somebody learns nothing of them until they accept, and neither does who says nothing. */
  const haveTalked = (otherId: string) => {
    const talk = conversations.get(directId(userId, otherId));
    return talk?.request === null && !talk.openedBy;
  };
  return cachedByUser(
    (otherId) =>
      otherId === userId ||
      haveTalked(otherId) ||
      groups.some(({ conversationId }) => members.get(memberId(conversationId, otherId)) !== undefined) ||
      isMate(otherId),
  );
}

/** Who has somebody on their pages: contacts, and friends who share no more than their friendship. */
export function onlookersOf(service: Service, userId: string): (otherId: string) => boolean {
  const isContact = contactsOf(service, userId);
  return (otherId) => isContact(otherId) || areConnected(service, userId, otherId);
}
