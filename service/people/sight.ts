/** What one person may see of another: the rules that people set for themselves, and their blocks. */
import { hasBlocked } from "../conversations/blocks";
import type { Service } from "../service";
import { contactsOf } from "./contacts";
import { type PrivacyField, profileOf } from "./records";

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
  let isContact: boolean | undefined;
  return {
    isBlocked,
    sees(field) {
      const audience = privacy[field];
      if (isBlocked || audience === "nobody") return false;
      if (audience === "everyone") return true;
      isContact ??= viewerId !== null && contactsOf(service, userId)(viewerId);
      return isContact;
    },
  };
}
