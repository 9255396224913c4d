/**
 * What one device tells the others about a conversation: a new message, or a change to one. A payload that
 * breaks any limit is refused whole; members that have no name here are dropped.
 */
import * as v from "valibot";
import type { Conversation } from "../conversations/conversation-records";
import { isJsonWithinLimits } from "../reading/json-limits";
import { parseOutsideJson } from "../reading/outside-json";
import { integer, list, nullAsAbsent, record, text } from "../reading/record";
import { cutText } from "../text/cutting";
import { AttachmentRef } from "./attachment-ref";

/** However many files a message names, no more are kept. */
const RECORD_ATTACHMENT_LIMIT = 20;
/** The service refuses a longer text. */
export const LONGEST_TEXT = 100_000;
const LONGEST_FILE_NAME = 200;
const LONGEST_MENTIONED_ID = 64;

const identifier = v.pipe(text(128), v.minLength(1));
const gifSide = v.pipe(integer, v.minValue(1), v.maxValue(4096));

export const ContactCard = record({
  name: text(200),
  phones: v.optional(list(text(64), 20), []),
  emails: v.optional(list(text(200), 20), []),
  /** Only on the card of somebody with an account. */
  userId: nullAsAbsent(text(64)),
  username: nullAsAbsent(text(260)),
});
export type ContactCard = v.InferOutput<typeof ContactCard>;

export const SharedLocation = record({
  lat: v.pipe(v.number(), v.minValue(-90), v.maxValue(90)),
  lon: v.pipe(v.number(), v.minValue(-180), v.maxValue(180)),
  accuracyM: nullAsAbsent(v.number()),
  label: nullAsAbsent(text(200)),
});
export type SharedLocation = v.InferOutput<typeof SharedLocation>;

export const LinkPreview = record({
  url: v.pipe(text(2048), v.regex(/^https?:\/\/\S+$/i, "link previews must be http(s) URLs")),
  title: nullAsAbsent(text(300)),
  description: nullAsAbsent(text(1000)),
  siteName: nullAsAbsent(text(200)),
});
export type LinkPreview = v.InferOutput<typeof LinkPreview>;

export const PollDefinition = record({
  question: text(1000),
  options: list(record({ id: text(32), text: text(500), emoji: nullAsAbsent(text(32)) }), 20),
  /** More than one option may be chosen. */
  multi: v.optional(v.boolean(), false),
  endsAt: nullAsAbsent(integer),
});
export type PollDefinition = v.InferOutput<typeof PollDefinition>;

/** A sticker that comes with the app. */
export const StickerRef = record({ pack: text(64), id: text(64) });
export type StickerRef = v.InferOutput<typeof StickerRef>;

export const RichGif = record({
  provider: v.picklist(["tenor", "giphy"]),
  id: text(64),
  url: text(2048),
  width: gifSide,
  height: gifSide,
  title: nullAsAbsent(text(200)),
});
export type RichGif = v.InferOutput<typeof RichGif>;

/** An emoji or a sticker of a community. */
export const CustomExpressionRef = record({
  id: text(64),
  orgId: text(64),
  name: text(64),
  sha256: text(128),
  animated: v.optional(v.boolean(), false),
});
export type CustomExpressionRef = v.InferOutput<typeof CustomExpressionRef>;

/** Where a forwarded message says that it comes from. */
export const ClaimedOrigin = record({
  place: text(200),
  at: nullAsAbsent(v.number()),
  conversationId: nullAsAbsent(text(128)),
  messageId: nullAsAbsent(text(128)),
});
export type ClaimedOrigin = v.InferOutput<typeof ClaimedOrigin>;

export const MessagePayload = record({
  type: text(40),
  text: nullAsAbsent(text(LONGEST_TEXT)),
  replyTo: nullAsAbsent(identifier),
  threadRoot: nullAsAbsent(identifier),
  mentions: nullAsAbsent(list(identifier, 500)),
  mentionAll: nullAsAbsent(v.boolean()),
  roleMentions: nullAsAbsent(list(identifier, 20)),
  attachments: nullAsAbsent(list(AttachmentRef, 100)),
  /** The message that a change is about. */
  target: nullAsAbsent(identifier),
  emoji: nullAsAbsent(v.pipe(text(64), v.minLength(1))),
  /** Whether a reaction is added; absent means that it is. */
  add: nullAsAbsent(v.boolean()),
  pinned: nullAsAbsent(v.boolean()),
  /** The server time up to which the sender has read. */
  upTo: nullAsAbsent(v.pipe(integer, v.minValue(0))),
  callId: nullAsAbsent(identifier),
  video: nullAsAbsent(v.boolean()),
  /** The call's media key. */
  e2eeKey: nullAsAbsent(text(128)),
  contact: nullAsAbsent(ContactCard),
  location: nullAsAbsent(SharedLocation),
  animoji: nullAsAbsent(text(64)),
  forwarded: nullAsAbsent(v.boolean()),
  origin: nullAsAbsent(ClaimedOrigin),
  link: nullAsAbsent(LinkPreview),
  poll: nullAsAbsent(PollDefinition),
  sticker: nullAsAbsent(StickerRef),
  gif: nullAsAbsent(RichGif),
  /** The ids of the chosen poll options. */
  choices: nullAsAbsent(list(text(32), 20)),
  anonymous: nullAsAbsent(v.boolean()),
  title: nullAsAbsent(text(1000)),
  tags: nullAsAbsent(list(text(64), 50)),
  customEmoji: nullAsAbsent(list(CustomExpressionRef, 50)),
  customSticker: nullAsAbsent(CustomExpressionRef),
  // Bots and webhooks write these. They are read member by member, so that one bad box spoils no post.
  embeds: nullAsAbsent(list(v.unknown(), 50)),
  buttons: nullAsAbsent(list(v.unknown(), 50)),
  webhook: nullAsAbsent(v.unknown()),
  textFromEmbeds: nullAsAbsent(v.boolean()),
  giveaway: nullAsAbsent(v.unknown()),
});
export type MessagePayload = v.InferOutput<typeof MessagePayload>;

/** A payload as it is written for others, who fill in the defaults themselves. */
export type SentPayload = v.InferInput<typeof MessagePayload>;

export function parseMessagePayload(json: string): MessagePayload | null {
  try {
    return readMessagePayload(parseOutsideJson(json));
  } catch {
    return null;
  }
}

/** For a payload that came inside other JSON. */
export function readMessagePayload(parsed: unknown): MessagePayload | null {
  if (!isJsonWithinLimits(parsed, true)) return null;
  const payload = v.safeParse(MessagePayload, parsed, { abortEarly: true });
  return payload.success ? payload.output : null;
}

export function serializeMessagePayload(payload: SentPayload): string {
  const members = Object.entries(payload).filter(([, value]) => value !== null && value !== undefined);
  return JSON.stringify(Object.fromEntries(members));
}

/** Only the service may speak for a bot or a webhook, so nothing that a person's device sealed keeps these. */
export function stripBotFields(payload: MessagePayload): MessagePayload {
  const { embeds, buttons, webhook, textFromEmbeds, giveaway, ...others } = payload;
  return others;
}

/** Who is meant by a message. */
export interface Mentions {
  /** User ids. */
  ids: string[];
  /** Everybody in the conversation. */
  all: boolean;
}

/** Everybody is only mentioned when the service, which knows who may do that, confirms it. */
export function mentionsFromPayload(
  payload: MessagePayload,
  isAllConfirmed: boolean,
  conversationType: Conversation["type"] | null,
): Mentions {
  const ids = (payload.mentions ?? []).filter((id) => id.trim() !== "" && id.length <= LONGEST_MENTIONED_ID);
  const mayMentionAll = conversationType !== null && conversationType !== "DM";
  return { ids: [...new Set(ids)], all: payload.mentionAll === true && isAllConfirmed && mayMentionAll };
}

export function attachmentsFromPayload({ attachments = [] }: MessagePayload): AttachmentRef[] {
  return attachments
    .slice(0, RECORD_ATTACHMENT_LIMIT)
    .map((attachment) => ({ ...attachment, name: sanitizeFileName(attachment.name) }));
}

/** Takes out what can't be seen, or makes a name read backwards and hide what kind of file it is. */
export function sanitizeFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
  const visible = name.replace(/[\u0000-\u001F\u007F\u200B-\u200F\u202A-\u202E\u2066-\u2069]/g, "");
  return cutText(visible.trim(), LONGEST_FILE_NAME) || "file";
}
