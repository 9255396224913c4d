/** Which ids and addresses in messages from others may be followed. */
import type { RichGif } from "./message-payload";

export const LONGEST_ADDRESS = 2048;

/** Where each provider keeps its files. */
const GIF_HOSTS: Record<RichGif["provider"], RegExp> = {
  tenor: /^(?:media\d?|c)\.tenor\.com$/,
  giphy: /^(?:media\d?|i)\.giphy\.com$/,
};

/** The form of the ids that the service gives. */
export function isReferenceId(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9_-]{1,64}$/.test(value);
}

/** The address as it was given, when it leads to an encrypted page and hides no name or password in front. */
export function safeHttpsUrl(value: unknown): string | undefined {
  if (typeof value !== "string" || value.length > LONGEST_ADDRESS) return undefined;
  // "https:page" without the slashes would lead to a page of the app itself.
  if (!/^https:\/\/\S+$/i.test(value)) return undefined;
  return httpsUrl(value) ? value : undefined;
}

export function isAllowedGifUrl({ provider, url }: Pick<RichGif, "provider" | "url">): boolean {
  const host = httpsUrl(url)?.host;
  return host !== undefined && GIF_HOSTS[provider].test(host);
}

function httpsUrl(address: string): URL | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  return url.protocol === "https:" && url.host && !url.username && !url.password ? url : null;
}
