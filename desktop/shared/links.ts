/** The grammar of links in both directions: which may leave the app, and which `vantro://` links may enter it. */
import { isAllowedRedirectUri } from "../../contract/bots/redirect-uris";
import { isAppPath, isLocalPage, TOKEN } from "./policy";

const EXTERNAL_LIMIT = 4096;
const DEEP_LINK_LIMIT = 2048;

/** The normalised address, or null when it is none that may open outside the app. */
export function externalUrl(raw: unknown): string | null {
  if (typeof raw !== "string" || raw.length > EXTERNAL_LIMIT || hasSpaceOrControl(raw)) return null;
  if (!URL.canParse(raw)) return null;
  const url = new URL(raw);
  const plain = url.username === "" && url.password === "" && url.port === "";
  return plain && url.protocol === "https:" && url.hostname.includes(".") ? url.href : null;
}

/**
 * Where the page on which people sign in to an app leads back to. Such an address may have a port or be on this machine,
 * where whoever writes the app tries it out. Null for any other address, and any other page.
 */
export function addressBack(page: string, raw: unknown): string | null {
  if (typeof raw !== "string" || raw.length > EXTERNAL_LIMIT || hasSpaceOrControl(raw)) return null;
  if (!isLocalPage(page) || !isAllowedRedirectUri(raw)) return null;
  const { pathname, searchParams } = new URL(page);
  const asked = searchParams.get("redirect_uri")?.trim() ?? "";
  if (!pathname.startsWith("/oauth/") || !isAllowedRedirectUri(asked)) return null;
  const [back, app] = [new URL(raw), new URL(asked)];
  return back.origin === app.origin && back.pathname === app.pathname ? back.href : null;
}

function hasSpaceOrControl(text: string): boolean {
  return [...text].some((character) => character <= " " || character === "\u007f");
}

export type DeepLink =
  | { kind: "navigate"; href: string }
  | { kind: "discord"; state: string; code: string | null; guildId: string | null; canceled: boolean }
  | {
      kind: "social";
      id: string;
      receipt: string | null;
      error: "cancelled" | "verification_failed" | null;
    };

/** Spellings that a URL parser would fold into another path than the one that was written. */
const DISGUISED_PATH = /\\|%2e|%2f|%5c|\/\.\.?\//i;

/** Any program or web page can send these links, so whatever is not exactly one of the known forms is null. */
export function parseDeepLink(raw: unknown): DeepLink | null {
  if (typeof raw !== "string" || raw.length > DEEP_LINK_LIMIT) return null;
  if (hasSpaceOrControl(raw) || DISGUISED_PATH.test(raw) || !URL.canParse(raw)) return null;
  const url = new URL(raw);
  if (url.protocol !== "vantro:" || url.host === "" || url.search !== "") return null;
  if (url.username !== "" || url.password !== "" || url.port !== "") return null;
  const place = url.host + url.pathname;
  if (place === "discord/callback") return discordReturn(url.hash);
  if (place === "auth/callback") return socialReturn(url.hash);
  return url.hash === "" ? pageLink(url) : null;
}

const INVITE_CODE = /^\/[A-Za-z0-9-]{4,40}$/;

function pageLink(url: URL): DeepLink | null {
  if (url.host === "invite") {
    return INVITE_CODE.test(url.pathname) ? { kind: "navigate", href: `/join${url.pathname}` } : null;
  }
  const href = `/${url.host}${url.pathname}`.replace(/\/$/, "");
  return isAppPath(href) ? { kind: "navigate", href } : null;
}

const DISCORD_FIELDS = {
  state: TOKEN,
  code: /^[A-Za-z0-9._~-]{1,200}$/,
  guild_id: /^\d{5,25}$/,
  error: /^access_denied$/,
};

function discordReturn(hash: string): DeepLink | null {
  const fields = readFragment(hash, DISCORD_FIELDS);
  if (!fields?.state || Boolean(fields.code) === Boolean(fields.error)) return null;
  if (fields.error && fields.guild_id) return null;
  return {
    kind: "discord",
    state: fields.state,
    code: fields.code ?? null,
    guildId: fields.guild_id ?? null,
    canceled: fields.error !== undefined,
  };
}

const SOCIAL_FIELDS = { id: TOKEN, receipt: TOKEN, error: /^(?:cancelled|verification_failed)$/ };

function socialReturn(hash: string): DeepLink | null {
  const fields = readFragment(hash, SOCIAL_FIELDS);
  if (!fields?.id || Boolean(fields.receipt) === Boolean(fields.error)) return null;
  const error = fields.error === "cancelled" || fields.error === "verification_failed" ? fields.error : null;
  return { kind: "social", id: fields.id, receipt: fields.receipt ?? null, error };
}

/** The fragment's parameters; null when one is unknown, repeated or not of its form. */
function readFragment<Name extends string>(
  hash: string,
  forms: Record<Name, RegExp>,
): Partial<Record<Name, string>> | null {
  const known = new Map<string, RegExp>(Object.entries(forms));
  const fields = new Map<string, string>();
  for (const [name, value] of new URLSearchParams(hash.slice(1))) {
    if (fields.has(name) || !known.get(name)?.test(value)) return null;
    fields.set(name, value);
  }
  return Object.fromEntries(fields) as Partial<Record<Name, string>>;
}
