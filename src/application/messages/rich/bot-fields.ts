/**
 * What bots and webhooks add to their posts: boxes, buttons, a name of their own and a giveaway. All of it comes as
 * JSON of any form, and what can't be read is left out part by part.
 */
import { EMBED_LIMITS } from "../../../../contract/messages/embed-limits";
import type { MessagePayload } from "../../../../contract/messages/message-payload";
import { isReferenceId, safeHttpsUrl } from "../../../../contract/messages/references";
import { isJsonObject } from "../../../../contract/reading/record";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../../contract/time/durations";
import type { Embed, Giveaway, MessageButton, RichContent, WebhookIdentity } from "../rich-content";

const LARGEST_COLOUR = 0xffffff;
const GIVEAWAY_MAX_WINNERS = 50;

const SECOND = 1000;

type BotFields = Pick<RichContent, "embeds" | "buttons" | "webhook" | "textFromEmbeds" | "giveaway">;

export function botRichFields(payload: MessagePayload): BotFields {
  const embeds = sanitizeEmbeds(payload.embeds);
  const buttons = sanitizeButtons(payload.buttons);
  const webhook = sanitizeWebhook(payload.webhook);
  const giveaway = sanitizeGiveaway(payload.giveaway);
  return {
    ...(embeds.length > 0 && { embeds }),
    ...(buttons.length > 0 && { buttons }),
    ...(webhook && { webhook }),
    ...(payload.textFromEmbeds === true && embeds.length > 0 && { textFromEmbeds: true }),
    ...(giveaway && { giveaway }),
  };
}

/** An edit that says nothing of boxes and the giveaway leaves them and the buttons alone; any other replaces them all. */
export function mergeBotEdit(rich: RichContent | null, edit: MessagePayload): RichContent | null {
  if (edit.embeds === undefined && edit.giveaway === undefined) return rich;
  const { embeds, buttons, textFromEmbeds, giveaway, ...others } = rich ?? {};
  const merged = { ...others, ...botRichFields(edit) };
  return Object.keys(merged).length > 0 ? merged : null;
}

export function sanitizeEmbeds(value: unknown): Embed[] {
  return readEntries(value, EMBED_LIMITS.embeds, sanitizeEmbed);
}

function sanitizeEmbed(value: unknown): Embed | null {
  if (!isJsonObject(value)) return null;
  const shown = withoutAbsent({
    title: cleanEmbedText(value.title, EMBED_LIMITS.title),
    description: cleanEmbedText(value.description, EMBED_LIMITS.description),
    author: cleanEmbedText(memberOf(value.author, "name"), EMBED_LIMITS.authorName),
    image: safeHttpsUrl(memberOf(value.image, "url")),
    thumbnail: safeHttpsUrl(memberOf(value.thumbnail, "url")),
    footer: cleanEmbedText(memberOf(value.footer, "text"), EMBED_LIMITS.footer),
  });
  if (Object.keys(shown).length === 0) return null;
  const color = isColour(value.color) ? value.color : undefined;
  return { ...shown, ...withoutAbsent({ url: safeHttpsUrl(value.url), color }) };
}

export function sanitizeButtons(value: unknown): MessageButton[] {
  return readEntries(value, EMBED_LIMITS.buttons, sanitizeButton);
}

function sanitizeButton(value: unknown): MessageButton | null {
  if (!isJsonObject(value)) return null;
  const face = withoutAbsent({
    label: cleanEmbedText(value.label, EMBED_LIMITS.buttonLabel),
    emoji: cleanEmbedText(value.emoji, EMBED_LIMITS.emoji),
  });
  if (Object.keys(face).length === 0) return null;
  const { kind, action } = value;
  if (kind === "link") {
    const url = safeHttpsUrl(value.url);
    return url ? { ...face, kind, url } : null;
  }
  if (kind !== "action" || (action !== "open_ticket" && action !== "close_ticket")) return null;
  return { ...face, kind, action, panelId: isReferenceId(value.panelId) ? value.panelId : null };
}

export function buttonDisplayLabel(button: MessageButton): string {
  const face = [button.emoji, button.label].filter(Boolean).join(" ");
  if (face) return face;
  if (button.kind === "link") return "Open link";
  return button.action === "open_ticket" ? "Open a ticket" : "Close ticket";
}

function sanitizeWebhook(value: unknown): WebhookIdentity | null {
  if (!isJsonObject(value) || !isReferenceId(value.id)) return null;
  const name = cleanEmbedText(value.name, EMBED_LIMITS.webhookName);
  return name
    ? { id: value.id, name, avatarRev: parseWebhookAvatarRevision(value.avatarUrl, value.id) }
    : null;
}

/** Only the revision is taken from a webhook's picture: the address itself is made anew, never followed. */
export function parseWebhookAvatarRevision(url: unknown, webhookId: string): number | null {
  if (typeof url !== "string") return null;
  const [, id, digits] = /^\/v1\/webhooks\/([A-Za-z0-9_-]{1,64})\/avatar\?rev=(\d{1,15})$/.exec(url) ?? [];
  const revision = Number(digits);
  return id === webhookId && revision > 0 ? revision : null;
}

export function sanitizeGiveaway(value: unknown): Giveaway | null {
  if (!isJsonObject(value) || !isReferenceId(value.id)) return null;
  const { id, endsAt, winners, winnerIds, ended } = value;
  if (typeof endsAt !== "number" || !Number.isFinite(endsAt) || endsAt <= 0) return null;
  const isCount = typeof winners === "number" && Number.isInteger(winners) && winners > 0;
  const ids = Array.isArray(winnerIds) ? winnerIds.filter(isReferenceId) : [];
  return {
    id,
    endsAt,
    winners: isCount ? Math.min(winners, GIVEAWAY_MAX_WINNERS) : 1,
    ended: ended === true,
    winnerIds: [...new Set(ids)].slice(0, GIVEAWAY_MAX_WINNERS),
  };
}

/** The time left in two units, of which the second may be 0. */
export function giveawayCountdown(endsAt: number, now: number): string {
  const left = endsAt - now;
  if (left <= 0) return "any moment";
  const days = Math.floor(left / DAY_MS);
  const hours = Math.floor((left % DAY_MS) / HOUR_MS);
  const minutes = Math.floor((left % HOUR_MS) / MINUTE_MS);
  const seconds = Math.floor((left % MINUTE_MS) / SECOND);
  if (days > 0) return `${days}d ${hours}h`;
  if (hours > 0) return `${hours}h ${minutes}m`;
  return minutes > 0 ? `${minutes}m ${seconds}s` : `${seconds}s`;
}

/** How long the countdown's text stays true. */
export function giveawayTickMs(endsAt: number, now: number): number {
  return endsAt - now <= HOUR_MS ? SECOND : MINUTE_MS;
}

export function embedColorHex(color: number | null | undefined): string | null {
  return isColour(color) ? `#${color.toString(16).padStart(6, "0")}` : null;
}

function isColour(value: unknown): value is number {
  return typeof value === "number" && Number.isInteger(value) && value >= 0 && value <= LARGEST_COLOUR;
}

/** Takes out control characters and what turns the direction of text, which could make it read as something else. */
export function cleanEmbedText(value: unknown, longest: number): string | undefined {
  if (typeof value !== "string") return undefined;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
  const text = value.replace(/[\u0000-\u0008\u000B-\u001F\u007F\u202A-\u202E\u2066-\u2069]/g, "").trim();
  return [...text].slice(0, longest).join("") || undefined;
}

function readEntries<Entry>(value: unknown, most: number, read: (entry: unknown) => Entry | null): Entry[] {
  if (!Array.isArray(value)) return [];
  return value.slice(0, most).flatMap((entry) => read(entry) ?? []);
}

function memberOf(value: unknown, name: string): unknown {
  return isJsonObject(value) ? value[name] : undefined;
}

function withoutAbsent<Members extends object>(members: Members): Partial<Members> {
  const present = Object.entries(members).filter(([, value]) => value !== undefined);
  return Object.fromEntries(present) as Partial<Members>;
}
