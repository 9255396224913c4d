/** The addresses to which an app may send people back, as its maker types them. */
import {
  isAllowedRedirectUri,
  LONGEST_REDIRECT_URI,
  MAX_REDIRECT_URIS,
} from "../../../contract/bots/redirect-uris";

const LONGEST_QUOTED = 80;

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
