/** Where an app may have people sent back to after they have signed in. */
export const MAX_REDIRECT_URIS = 10;
export const LONGEST_REDIRECT_URI = 500;
const LONGEST_QUOTED = 80;

/** Only there can nobody else listen to an address without encryption. */
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

export function isAllowedRedirectUri(text: string): boolean {
  if (!URL.canParse(text) || text.includes("#")) return false;
  const { protocol, hostname, username, password } = new URL(text);
  if (username || password) return false;
  return protocol === "https:" || (protocol === "http:" && LOOPBACK_HOSTS.includes(hostname));
}

/** Reads what somebody types, one address a line. */
export function validateRedirectUris(text: string): { uris: string[] } | { problem: string } {
  const uris = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
  if (uris.length === 0) return { problem: "Add at least one redirect URI." };
  if (uris.length > MAX_REDIRECT_URIS) return { problem: `Up to ${MAX_REDIRECT_URIS} redirect URIs.` };
  const refused = uris.find((uri) => uri.length > LONGEST_REDIRECT_URI || !isAllowedRedirectUri(uri));
  if (refused !== undefined) {
    const quoted = refused.slice(0, LONGEST_QUOTED);
    const rule = "use https, or http://localhost while developing, with no #fragment";
    return { problem: `"${quoted}" isn't allowed: ${rule}.` };
  }
  if (new Set(uris).size < uris.length) return { problem: "Each redirect URI once." };
  return { uris };
}

/** What the user has made of the list that they began with, in the list that another device has left meanwhile. */
export function mergeRedirectUris(
  before: readonly string[],
  wanted: readonly string[],
  now: readonly string[],
): string[] {
  const removed = new Set(before.filter((uri) => !wanted.includes(uri)));
  const added = wanted.filter((uri) => !before.includes(uri) && !now.includes(uri));
  return [...now.filter((uri) => !removed.has(uri)), ...added];
}
