/** Who is near to whom. */
import { cachedByUser } from "../cached-by-user";
import { memberId, memberIdsOf, membershipOf } from "../rights/access";
import { directId } from "../rights/direct";
import type { MemberRecord } from "../rights/records";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { areConnected } from "./friendship-records";
import { communityMates } from "./messaging-privacy";

/**
 * Whether somebody has chosen to be in a conversation outside of communities: they have begun or accepted it, have said
 * something there, or have come to a call. Anybody can write to them, or put them into a group.
 */
export function takesPart({ wayIn }: MemberRecord): boolean {
  return wayIn !== undefined;
}

/** Whether somebody has chosen to talk with the other. */
export function hasAnswered(service: Service, userId: string, otherId: string): boolean {
  const own = membershipOf(service, directId(userId, otherId), userId);
  return own !== undefined && takesPart(own);
}

/** The others may see more of them from now on. */
export function takePart(service: Service, { id, conversationId, userId, type, wayIn }: MemberRecord): void {
  if (wayIn !== undefined || type === "CHANNEL") return;
  placeTables(service).members.update(id, { wayIn: "joined" });
  const others = memberIdsOf(service, conversationId).filter((otherId) => otherId !== userId);
  service.realtime.sendToUsers(others, { t: "user.updated", userId });
}

/**
 * Friends, the people with whom somebody has chosen to share a conversation, and those of a community in which neither is a
 * guest. Asked one by one: going through everybody a person knows would take longer.
 */
export function contactsOf(service: Service, userId: string): (otherId: string) => boolean {
  return nearTo(service, userId, takesPart);
}

/** Who has somebody on their pages: also who has only written to them. */
export function onlookersOf(service: Service, userId: string): (otherId: string) => boolean {
  return nearTo(service, userId, () => true);
}

function nearTo(
  service: Service,
  userId: string,
  /** Whether this person's place in a conversation says that they know the others there. */
  counts: (member: MemberRecord) => boolean,
): (otherId: string) => boolean {
  const { conversations, members, placesOf } = placeTables(service);
  const groups = placesOf.list({ userId, type: "GROUP" });
  const isMate = communityMates(service, userId);
  /** Whoever asks to write to somebody learns nothing of them until they accept, and neither does who says nothing. */
  const haveTalked = (otherId: string) => {
    const id = directId(userId, otherId);
    const talk = conversations.get(id);
    const own = members.get(memberId(id, userId));
    return talk?.request === null && !talk.openedBy && own !== undefined && counts(own);
  };
  const shareGroup = (otherId: string) =>
    groups.some((own) => members.get(memberId(own.conversationId, otherId)) !== undefined && counts(own));
  return cachedByUser(
    (otherId) =>
      otherId === userId ||
      areConnected(service, userId, otherId) ||
      haveTalked(otherId) ||
      shareGroup(otherId) ||
      isMate(otherId),
  );
}
