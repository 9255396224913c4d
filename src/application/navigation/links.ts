/** Links to the app's own places that people send each other: invitations, messages and community templates. */
import { ORIGIN, OWN_WEB_HOSTS } from "../../../contract/deployment";

/** Letters and digits that nobody takes for one another. */
export const INVITE_CODE_ALPHABET = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";

/** A community's own name for its invitation. */
const SLUG = /^(?=.*[a-z])[a-z0-9][a-z0-9-]{1,30}[a-z0-9]$/;
/** A code alone, with or without its dashes. */
const BARE_CODE = /^[A-Za-z0-9]{4}(?:-?[A-Za-z0-9]{4}){2,4}$/;
/** Codes among other words. What belongs to an address or a longer word isn't one. */
const DASHED_CODES = /(?<![A-Za-z0-9/.])[A-Za-z0-9]{4}(?:-[A-Za-z0-9]{4}){2,4}(?![A-Za-z0-9/-])/g;
const WHOLE_CODE = new RegExp(`^[${INVITE_CODE_ALPHABET}]{4}(?:-[${INVITE_CODE_ALPHABET}]{4}){2,4}$`, "i");

const INVITE_PATH = /^\/invite\/([A-Za-z0-9-]{1,40})\/?$/;
const MESSAGE_PATH = /^\/m\/([A-Za-z0-9_-]{1,128})\/([A-Za-z0-9_-]{1,128})\/?$/;
const TEMPLATE_PATH = /^\/template\/([A-Za-z0-9]{6,32})\/?$/;
const TEMPLATE_CODE = /^[A-Za-z0-9]{6,32}$/;

const webHosts = OWN_WEB_HOSTS.map((host) => host.replaceAll(".", "\\.")).join("|");
const INVITE_LINK = new RegExp(
  `(?:(?:vantro|tovak)://invite/|https://(?:${webHosts})/invite/)([A-Za-z0-9-]{1,40})`,
  "i",
);

function isInviteSlug(text: string): boolean {
  return SLUG.test(text);
}

/** Where the links lead that the app hands out. */
export function webOrigin(): string {
  return /^https?:\/\/[^/]+$/.test(location.origin) ? location.origin : ORIGIN;
}

export function buildInviteLink(code: string): string {
  return `${webOrigin()}/invite/${code}`;
}

export const messagePath = (conversationId: string, messageId: string) => `/m/${conversationId}/${messageId}`;

export function buildMessageLink(conversationId: string, messageId: string): string {
  return webOrigin() + messagePath(conversationId, messageId);
}

export function buildTemplateLink(code: string): string {
  return `${webOrigin()}/template/${code}`;
}

/** The path of a link to the service's own pages; null for every other text. */
export function ownLinkPath(text: string): string | null {
  const link = text.trim();
  if (!URL.canParse(link)) return null;
  const { protocol, origin, host, pathname } = new URL(link);
  const isSafe = protocol === "https:" || origin === location.origin;
  return isSafe && (OWN_WEB_HOSTS.includes(host) || host === location.host) ? pathname : null;
}

export function groupInviteCode(letters: string): string {
  return (letters.match(/.{1,4}/g) ?? []).join("-");
}

/** The code or the community's own name that a link or a text is about. */
export function parseInviteCode(text: string): string | null {
  const typed = text.trim();
  const linked = INVITE_LINK.exec(typed)?.[1] ?? INVITE_PATH.exec(ownLinkPath(typed) ?? "")?.[1];
  // Many names of communities have as many letters as a code; only a code is written in groups of four.
  if (linked && isInviteSlug(linked) && !WHOLE_CODE.test(linked)) return linked;
  const candidate = linked ?? (BARE_CODE.test(typed) ? typed : "");
  const letters = candidate.toUpperCase().replace(/[^A-Z0-9]/g, "");
  return letters.length >= 12 && letters.length <= 20 ? groupInviteCode(letters) : null;
}

/** What a link ended in, though it may have come here in capitals. */
export function inviteCodeOfLinkEnd(end: string): string {
  const slug = end.toLowerCase();
  return isInviteSlug(slug) && !WHOLE_CODE.test(end) ? slug : end;
}

/** Also finds the one code in a whole message; between two it doesn't choose. */
export function findInviteCode(text: string): string | null {
  const code = parseInviteCode(text);
  if (code) return code;
  const found = new Set(text.match(DASHED_CODES)?.map((match) => match.toUpperCase()));
  const [only] = found;
  return only && found.size === 1 ? parseInviteCode(only) : null;
}

export interface MessageLink {
  conversationId: string;
  messageId: string;
}

export function parseMessageLink(text: string): MessageLink | null {
  const link = text.trim();
  const appPath = /^vantro:\/(\/m\/.*)$/i.exec(link)?.[1];
  const path = appPath ?? (/[?#]/.test(link) ? null : ownLinkPath(link));
  const [, conversationId, messageId] = MESSAGE_PATH.exec(path ?? "") ?? [];
  return conversationId && messageId ? { conversationId, messageId } : null;
}

/** The code of a template link, or one that was typed alone. */
export function parseTemplateCode(text: string): string | null {
  const typed = text.trim();
  const code = TEMPLATE_CODE.test(typed) ? typed : templateCodeOfLink(typed);
  return code?.toUpperCase() ?? null;
}

export function templateCodeOfLink(link: string): string | null {
  return TEMPLATE_PATH.exec(ownLinkPath(link) ?? "")?.[1]?.toUpperCase() ?? null;
}
