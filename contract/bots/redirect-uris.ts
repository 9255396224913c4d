/** Where an app may have people sent back to after they have signed in. */
export const MAX_REDIRECT_URIS = 10;
export const LONGEST_REDIRECT_URI = 500;

/** Only there can nobody else listen to an address without encryption. */
const LOOPBACK_HOSTS = ["localhost", "127.0.0.1", "[::1]"];

export function isAllowedRedirectUri(text: string): boolean {
  if (!URL.canParse(text) || text.includes("#")) return false;
  const { protocol, hostname, username, password } = new URL(text);
  if (username || password) return false;
  return protocol === "https:" || (protocol === "http:" && LOOPBACK_HOSTS.includes(hostname));
}
