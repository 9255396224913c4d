/** What one person may see of another: the rules that people set for themselves, and their blocks. */
import { directId } from "../rights/direct";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { hasBlocked } from "./block-records";
import { contactsOf } from "./contacts";
import { type PrivacyField, profileOf } from "./records";

/** A search that suddenly fails would tell people that they are blocked. */
const FINDING: readonly PrivacyField[] = ["findByPhone", "findByUsername"];

export interface Sight {
  /** Who is blocked sees the name alone, and isn't told why. */
  isBlocked: boolean;
  sees(field: PrivacyField): boolean;
}

/** Without a viewer it is what everybody sees. */
export function sightOf(service: Service, userId: string, viewerId: string | null): Sight {
  if (viewerId === userId) return { isBlocked: false, sees: () => true };
  const isBlocked = viewerId !== null && hasBlocked(service, userId, viewerId);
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
      return field !== "lastSeen" || !asksToWrite(service, viewerId, userId) || isContact();
    },
  };
}

/** Until they are accepted, they don't learn whether the other has been there since. */
function asksToWrite(service: Service, viewerId: string | null, userId: string): boolean {
  if (viewerId === null) return false;
  const talk = placeTables(service).conversations.get(directId(viewerId, userId));
  return talk?.request?.from === viewerId;
}
