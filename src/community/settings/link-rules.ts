/** What a community's links may look like. Each rule answers with the sentence for whoever typed it, or null. */

import type { OrgLink } from "../../../contract/communities/community-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import { pluralize } from "../../i18n/pluralize";
import { COMMUNITY_SETTINGS_LIMITS } from "../org-api";

/** The end of the community's own invitation link. An empty one takes the link away. */
export function validateInviteSlug(text: string): string | null {
  const slug = text.trim().toLowerCase();
  const { slugMin, slugMax } = COMMUNITY_SETTINGS_LIMITS;
  if (slug === "") return null;
  if (slug.length < slugMin || slug.length > slugMax) return `Use ${slugMin} to ${slugMax} characters.`;
  if (!/^[a-z0-9-]+$/.test(slug)) return "Use lowercase letters, digits and hyphens.";
  return /^-|-$/.test(slug) ? "It can't start or end with a hyphen." : null;
}

export function slugUnlockText(members: number, needed: number): string {
  const missing = needed - members;
  const people = pluralize(missing, "more person", "more people");
  return `Unlocks at ${needed} members. ${people} to go.`;
}

export function validateProfileLink({ label, url }: OrgLink): string | null {
  if (!isVisibleText(label)) return "Give the link a name.";
  const address = url.trim();
  const isSafe = URL.canParse(address) && new URL(address).protocol === "https:";
  return isSafe ? null : "Use a link that starts with https://";
}
