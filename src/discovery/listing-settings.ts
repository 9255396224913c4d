/** How a community presents itself to people who don't know it yet, and whether they find it. */
import { DiscoverySettings } from "../../contract/communities/discovery-records";
import { cutText } from "../../contract/text/cutting";
import type { ApiOwner } from "../application/api/api";
import { path } from "../application/api/path";

export const DISCOVERY_LIMITS = { description: 300, tags: 5, tag: 24, query: 60 } as const;

const TAG = /^[\p{L}\p{N}]+(?:(?: +|-)[\p{L}\p{N}]+)*$/u;

export function fetchDiscoverySettings({ api }: ApiOwner, orgId: string): Promise<DiscoverySettings> {
  return api.json("GET", path`/v1/orgs/${orgId}/discovery`, DiscoverySettings);
}

export function saveDiscoverySettings(
  { api }: ApiOwner,
  orgId: string,
  changes: Partial<Pick<DiscoverySettings, "discoverable" | "description" | "tags">> & { baseRev?: string },
): Promise<DiscoverySettings> {
  return api.json("PUT", path`/v1/orgs/${orgId}/discovery`, DiscoverySettings, { body: changes });
}

type ParsedTags = { tags: string[] } | { problem: string };

/** Reads what somebody types with commas between. */
export function parseDiscoverTags(text: string): ParsedTags {
  const written = text.split(",").map((tag) => tag.trim().replace(/\s+/g, " ").toLowerCase());
  const tags = [...new Set(written.filter(Boolean))];
  const { tags: most, tag: longest } = DISCOVERY_LIMITS;
  if (tags.length > most) return { problem: `Up to ${most} tags.` };
  const named = (tag: string) => `"${cutText(tag, 30)}"`;
  const long = tags.find((tag) => tag.length > longest);
  if (long) return { problem: `${named(long)} is too long: keep each tag to ${longest} characters.` };
  const odd = tags.find((tag) => !TAG.test(tag));
  if (odd) return { problem: `${named(odd)}: tags use letters, digits, spaces and hyphens.` };
  return { tags };
}

/** Why a community isn't listed, and what would change it; null when nothing keeps it back. */
export function describeListingStatus({
  reason,
  memberCount,
  minMembers,
}: Pick<DiscoverySettings, "reason" | "memberCount" | "minMembers">): string | null {
  switch (reason) {
    case null:
      return null;
    case "private":
      return "It's private: make it public (Who can find it, below) to be listed.";
    case "turned_off":
      return "Turned off: it won't show in Discover.";
    case "too_few_members":
      return `Listed once it has ${minMembers} members (${Math.max(minMembers - memberCount, 1)} more to go).`;
    case "locked":
      return "Locked right now: it shows again when the lock ends.";
    case "removed":
      return "Vantro took it out of Discover. Contact support if you think that's a mistake.";
    case "name_blocked":
      return "Its name looks like Vantro's own (official, staff, Vantro…), so it isn't listed.";
    default:
      return "Not listed right now.";
  }
}
