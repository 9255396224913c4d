/** What one person may see of another: the rules that people set for themselves, and their blocks. */
import { directId, otherInDirect } from "../rights/direct";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { blockersOf, hasBlocked } from "./block-records";
import { contactsOf } from "./contacts";
import { type PrivacyField, profileOf } from "./records";

/** A search that suddenly fails would tell people that they are blocked. */
const FINDING: readonly PrivacyField[] = ["findByPhone", "findByUsername"];

export interface Sight {
  /** Who is blocked sees the name alone, and isn't told why. */
  isBlocked: boolean;
  sees(field: PrivacyField): boolean;
}

/** How others stand to the viewer. */
interface Relations {
  isBlockedBy(userId: string): boolean;
  /** Until they are accepted, people who ask to write don't learn whether the other has been there since. */
  asksToWrite(userId: string): boolean;
}

/** Without a viewer it is what everybody sees. */
export function sightOf(service: Service, userId: string, viewerId: string | null): Sight {
  return sightWith(service, userId, viewerId, {
    isBlockedBy: () => viewerId !== null && hasBlocked(service, userId, viewerId),
    asksToWrite: () => viewerId !== null && requestFrom(service, directId(viewerId, userId)) === viewerId,
  });
}

/** For thousands of people at once: how they stand to the viewer is looked up together. */
export function sightsOf(service: Service, viewerId: string): (userId: string) => Sight {
  const blockers = blockersOf(service, viewerId);
  const asked = new Set(
    placeTables(service)
      .placesOf.list({ userId: viewerId, type: "DM" })
      .filter(({ conversationId }) => requestFrom(service, conversationId) === viewerId)
      .map(({ conversationId }) => otherInDirect(conversationId, viewerId)),
  );
  const relations: Relations = {
    isBlockedBy: (userId) => blockers.has(userId),
    asksToWrite: (userId) => asked.has(userId),
  };
  return (userId) => sightWith(service, userId, viewerId, relations);
}

function sightWith(
  service: Service,
  userId: string,
  viewerId: string | null,
  { isBlockedBy, asksToWrite }: Relations,
): Sight {
  if (viewerId === userId) return { isBlocked: false, sees: () => true };
  const isBlocked = isBlockedBy(userId);
  const { privacy } = profileOf(service, userId);
  let contact: boolean | undefined;
  const isContact = () => {
    contact ??= viewerId !== null && contactsOf(service, userId)(viewerId);
    return contact;
  };
  return {
    isBlocked,
    sees(field) {
      const audience = privacy[field];
      if (audience === "nobody" || (isBlocked && !FINDING.includes(field))) return false;
      if (audience === "contacts") return isContact();
      return field !== "lastSeen" || !asksToWrite(userId) || isContact();
    },
  };
}

function requestFrom(service: Service, conversationId: string): string | undefined {
  return placeTables(service).conversations.get(conversationId)?.request?.from;
}
