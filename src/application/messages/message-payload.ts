/**
 * What one device tells the others about a conversation: a new message, or a change to one. A payload that
 * breaks any limit is refused whole; members that have no name here are dropped.
 */
import * as v from "valibot";
import { AttachmentRef, optionalOrNull } from "../../media/attachment-ref";
import { integer, list, record, text } from "../records/reading";

const identifier = v.pipe(text(128), v.minLength(1));
const gifSide = v.pipe(integer, v.minValue(1), v.maxValue(4096));

export const ContactCard = record({
  name: text(200),
  phones: v.optional(list(text(64), 20), []),
  emails: v.optional(list(text(200), 20), []),
  /** Only on the card of somebody with an account. */
  userId: optionalOrNull(text(64)),
  username: optionalOrNull(text(260)),
});
export type ContactCard = v.InferOutput<typeof ContactCard>;

export const SharedLocation = record({
  lat: v.pipe(v.number(), v.minValue(-90), v.maxValue(90)),
  lon: v.pipe(v.number(), v.minValue(-180), v.maxValue(180)),
  accuracyM: optionalOrNull(v.number()),
  label: optionalOrNull(text(200)),
});
export type SharedLocation = v.InferOutput<typeof SharedLocation>;

export const LinkPreview = record({
  url: v.pipe(text(2048), v.regex(/^https?:\/\/\S+$/i, "link previews must be http(s) URLs")),
  title: optionalOrNull(text(300)),
  description: optionalOrNull(text(1000)),
  siteName: optionalOrNull(text(200)),
});
export type LinkPreview = v.InferOutput<typeof LinkPreview>;

export const PollDefinition = record({
  question: text(1000),
  options: list(record({ id: text(32), text: text(500), emoji: optionalOrNull(text(32)) }), 20),
  /** More than one option may be chosen. */
  multi: v.optional(v.boolean(), false),
  endsAt: optionalOrNull(integer),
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
  title: optionalOrNull(text(200)),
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

const SentForwardOrigin = record({
  place: text(200),
  at: optionalOrNull(v.number()),
  conversationId: optionalOrNull(text(128)),
  messageId: optionalOrNull(text(128)),
});

export const MessagePayload = record({
  type: text(40),
  text: optionalOrNull(text(100_000)),
  replyTo: optionalOrNull(identifier),
  threadRoot: optionalOrNull(identifier),
  mentions: optionalOrNull(list(identifier, 500)),
  mentionAll: optionalOrNull(v.boolean()),
  roleMentions: optionalOrNull(list(identifier, 20)),
  attachments: optionalOrNull(list(AttachmentRef, 100)),
  /** The message that a change is about. */
  target: optionalOrNull(identifier),
  emoji: optionalOrNull(v.pipe(text(64), v.minLength(1))),
  /** Whether a reaction is added; absent means that it is. */
  add: optionalOrNull(v.boolean()),
  pinned: optionalOrNull(v.boolean()),
  /** The server time up to which the sender has read. */
  upTo: optionalOrNull(v.pipe(integer, v.minValue(0))),
  callId: optionalOrNull(identifier),
  video: optionalOrNull(v.boolean()),
  /** The call's media key. */
  e2eeKey: optionalOrNull(text(128)),
  contact: optionalOrNull(ContactCard),
  location: optionalOrNull(SharedLocation),
  animoji: optionalOrNull(text(64)),
  forwarded: optionalOrNull(v.boolean()),
  origin: optionalOrNull(SentForwardOrigin),
  link: optionalOrNull(LinkPreview),
  poll: optionalOrNull(PollDefinition),
  sticker: optionalOrNull(StickerRef),
  gif: optionalOrNull(RichGif),
  /** The ids of the chosen poll options. */
  choices: optionalOrNull(list(text(32), 20)),
  anonymous: optionalOrNull(v.boolean()),
  title: optionalOrNull(text(1000)),
  tags: optionalOrNull(list(text(64), 50)),
  customEmoji: optionalOrNull(list(CustomExpressionRef, 50)),
  customSticker: optionalOrNull(CustomExpressionRef),
  // Bots and webhooks write these. They are read member by member, so that one bad box spoils no post.
  embeds: optionalOrNull(list(v.unknown(), 50)),
  buttons: optionalOrNull(list(v.unknown(), 50)),
  webhook: optionalOrNull(v.unknown()),
  textFromEmbeds: optionalOrNull(v.boolean()),
  giveaway: optionalOrNull(v.unknown()),
});
export type MessagePayload = v.InferOutput<typeof MessagePayload>;
