/** The rules that decide what host and page accept: addresses of the app, preferences and session tokens. */
import { ORIGIN } from "../../contract/deployment";
import type { DesktopPreferences, SessionTokens } from "./bridge";

/** The version of the browser hand-off that this app speaks. */
export const BROWSER_BRIDGE_VERSION = 1;

/** 256 random bits in base64url: ids, verifiers, receipts and states of browser sign-ins. */
export const TOKEN = /^[A-Za-z0-9_-]{43}$/;

/** What the host answers, with status 502, when it can't reach the service for the page. */
export const API_UNAVAILABLE = "API unavailable";

export const ROUTE_SECTIONS = [
  "home",
  "dms",
  "friends",
  "activity",
  "later",
  "discover",
  "settings",
  "workspace",
  "oauth",
  "lobby",
] as const;

/** Sections that only bring something into the app; the page moves on to a route at once. */
const LINK_SECTIONS = ["invite", "join", "m", "template"];

const APP_PATH = new RegExp(
  `^/(?:(?:${[...ROUTE_SECTIONS, ...LINK_SECTIONS].join("|")})(?:/[A-Za-z0-9_%@.-]+)*/?)?$`,
);
const APP_PATH_LIMIT = 600;

/** Whether a path, without query and fragment, is a page of the app. */
export function isAppPath(path: string): boolean {
  return path.length <= APP_PATH_LIMIT && APP_PATH.test(path);
}

/** Whether an address is a page of the app under the app's own origin. */
export function isLocalPage(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  return url.origin === ORIGIN && url.username === "" && url.password === "" && isAppPath(url.pathname);
}

const PREFERENCE_VALUES: { [Key in keyof DesktopPreferences]: readonly DesktopPreferences[Key][] } = {
  performance: ["auto", "balanced", "economy"],
  cacheMB: [128, 256, 512],
  hardwareAcceleration: [true, false],
  closeToTray: [true, false],
  startAtLogin: [true, false],
  notifications: [true, false],
  updateMode: ["automatic", "ask", "manual"],
  channel: ["stable", "beta", "canary"],
};

export const DEFAULT_PREFERENCES: DesktopPreferences = {
  performance: "auto",
  cacheMB: 256,
  hardwareAcceleration: true,
  closeToTray: true,
  startAtLogin: false,
  notifications: true,
  updateMode: "automatic",
  channel: "stable",
};

export function validatePreferences(value: unknown): Partial<DesktopPreferences> {
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    throw new Error("Invalid preferences");
  }
  const allowed = new Map<string, readonly unknown[]>(Object.entries(PREFERENCE_VALUES));
  for (const [key, entry] of Object.entries(value)) {
    if (!allowed.get(key)?.includes(entry)) throw new Error("Invalid preference value");
  }
  return value;
}

const TOKEN_FIELDS = [
  "accessToken",
  "accessTokenExpiresAt",
  "refreshToken",
  "refreshTokenExpiresAt",
  "sessionId",
];
const TOKEN_TEXT_LIMIT = 16_384;

export function validateTokens(value: unknown): SessionTokens {
  if (typeof value !== "object" || value === null) throw new Error("Invalid session");
  if (Object.keys(value).sort().join() !== TOKEN_FIELDS.join()) throw new Error("Invalid session fields");
  const tokens = value as Record<keyof SessionTokens, unknown>;
  if (![tokens.accessToken, tokens.refreshToken, tokens.sessionId].every(isTokenText)) {
    throw new Error("Invalid session token");
  }
  if (![tokens.accessTokenExpiresAt, tokens.refreshTokenExpiresAt].every(isTime)) {
    throw new Error("Invalid session expiry");
  }
  return tokens as SessionTokens;
}

function isTokenText(value: unknown): boolean {
  return typeof value === "string" && value.length > 0 && value.length <= TOKEN_TEXT_LIMIT;
}

function isTime(value: unknown): boolean {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
