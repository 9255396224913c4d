/**
 * What a message carries beside its text, checked and cut to size. Each part is present only when it has a value. The
 * schemas read the copies that this account's devices keep of it, and leave out the parts they can't read.
 */
import * as v from "valibot";
import {
  ContactCard,
  CustomExpressionRef,
  LinkPreview,
  PollDefinition,
  RichGif,
  SharedLocation,
  StickerRef,
} from "../../../contract/messages/message-payload";
import { isAllowedGifUrl, safeHttpsUrl } from "../../../contract/messages/references";
import { lenientAbsent, record } from "../../../contract/reading/record";
import { isEmoji } from "../../../contract/text/emoji";

const address = v.custom<string>((value) => safeHttpsUrl(value) !== undefined);

/** Where a forwarded message comes from. The ids are set both or neither. */
export const ForwardOrigin = record({
  place: v.string(),
  at: v.nullable(v.number()),
  conversationId: v.nullable(v.string()),
  messageId: v.nullable(v.string()),
});
export type ForwardOrigin = v.InferOutput<typeof ForwardOrigin>;

/** A box in the post of a bot or a webhook. Its addresses are safe to open. */
export const Embed = record({
  title: v.optional(v.string()),
  description: v.optional(v.string()),
  url: v.optional(address),
  color: v.optional(v.number()),
  author: v.optional(v.string()),
  image: v.optional(address),
  thumbnail: v.optional(address),
  footer: v.optional(v.string()),
});
export type Embed = v.InferOutput<typeof Embed>;

const buttonFace = { label: v.optional(v.string()), emoji: v.optional(v.string()) };

/** Has a label, an emoji or both. */
export const MessageButton = v.union([
  record({ ...buttonFace, kind: v.literal("link"), url: address }),
  record({
    ...buttonFace,
    kind: v.literal("action"),
    action: v.picklist(["open_ticket", "close_ticket"]),
    panelId: v.nullable(v.string()),
  }),
]);
export type MessageButton = v.InferOutput<typeof MessageButton>;

export const WebhookIdentity = record({
  id: v.string(),
  name: v.string(),
  avatarRev: v.nullable(v.number()),
});
export type WebhookIdentity = v.InferOutput<typeof WebhookIdentity>;

export const Giveaway = record({
  id: v.string(),
  endsAt: v.number(),
  /** How many may win. */
  winners: v.number(),
  ended: v.boolean(),
  winnerIds: v.array(v.string()),
});
export type Giveaway = v.InferOutput<typeof Giveaway>;

export const RichContent = record({
  contact: lenientAbsent(ContactCard),
  location: lenientAbsent(SharedLocation),
  animoji: lenientAbsent(v.pipe(v.string(), v.check(isEmoji))),
  link: lenientAbsent(LinkPreview),
  poll: lenientAbsent(PollDefinition),
  sticker: lenientAbsent(StickerRef),
  gif: lenientAbsent(
    v.pipe(
      RichGif,
      v.check((gif) => isAllowedGifUrl(gif)),
    ),
  ),
  /** Of a forum post, like the tags. */
  title: lenientAbsent(v.string()),
  tags: lenientAbsent(v.array(v.string())),
  customEmoji: lenientAbsent(v.array(CustomExpressionRef)),
  customSticker: lenientAbsent(CustomExpressionRef),
  origin: lenientAbsent(ForwardOrigin),
  embeds: lenientAbsent(v.array(Embed)),
  buttons: lenientAbsent(v.array(MessageButton)),
  webhook: lenientAbsent(WebhookIdentity),
  /** The text only repeats what the embeds say. */
  textFromEmbeds: lenientAbsent(v.literal(true)),
  giveaway: lenientAbsent(Giveaway),
  /** The chosen poll options of each voter. */
  votes: lenientAbsent(v.record(v.string(), v.array(v.string()))),
  /** The voters who asked not to be named. */
  votePrivacy: lenientAbsent(v.record(v.string(), v.literal(true))),
  pollClosed: lenientAbsent(v.literal(true)),
});
export type RichContent = v.InferOutput<typeof RichContent>;
