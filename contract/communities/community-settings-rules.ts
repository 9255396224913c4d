/** What a community's links may look like. Each rule answers with the sentence for whoever typed it, or null. */
import { isVisibleText } from "../text/visible-text";
import type { OrgLink } from "./community-records";

export const COMMUNITY_SETTINGS_LIMITS = {
  name: 100,
  links: 5,
  linkLabel: 40,
  linkUrl: 500,
  slugMin: 3,
  slugMax: 32,
} as const;

/** The end of the community's own invitation link. An empty one takes the link away. */
export function validateInviteSlug(text: string): string | null {
  const slug = text.trim().toLowerCase();
  const { slugMin, slugMax } = COMMUNITY_SETTINGS_LIMITS;
  if (slug === "") return null;
  if (slug.length < slugMin || slug.length > slugMax) return `Use ${slugMin} to ${slugMax} characters.`;
  if (!/^[a-z0-9-]+$/.test(slug)) return "Use lowercase letters, digits and hyphens.";
  return /^-|-$/.test(slug) ? "It can't start or end with a hyphen." : null;
}

export function validateProfileLink({ label, url }: OrgLink): string | null {
  if (!isVisibleText(label)) return "Give the link a name.";
  const address = url.trim();
  const isSafe = URL.canParse(address) && new URL(address).protocol === "https:";
  return isSafe ? null : "Use a link that starts with https://";
}
