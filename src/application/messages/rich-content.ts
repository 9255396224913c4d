/** What a message carries beside its text, checked and cut to size. Each part is present only when it has a value. */
import type {
  ContactCard,
  CustomExpressionRef,
  LinkPreview,
  PollDefinition,
  RichGif,
  SharedLocation,
  StickerRef,
} from "./message-payload";

/** Where a forwarded message comes from. The ids are set both or neither. */
export interface ForwardOrigin {
  place: string;
  at: number | null;
  conversationId: string | null;
  messageId: string | null;
}

/** A box in the post of a bot or a webhook. Its addresses are safe to open. */
export interface Embed {
  title?: string;
  description?: string;
  url?: string;
  color?: number;
  author?: string;
  image?: string;
  thumbnail?: string;
  footer?: string;
}

/** Has a label, an emoji or both. */
export type MessageButton = { label?: string; emoji?: string } & (
  | { kind: "link"; url: string }
  | { kind: "action"; action: "open_ticket" | "close_ticket"; panelId: string | null }
);

export interface WebhookIdentity {
  id: string;
  name: string;
  avatarRev: number | null;
}

export interface Giveaway {
  id: string;
  endsAt: number;
  /** How many may win. */
  winners: number;
  ended: boolean;
  winnerIds: string[];
}

export interface RichContent {
  contact?: ContactCard;
  location?: SharedLocation;
  animoji?: string;
  link?: LinkPreview;
  poll?: PollDefinition;
  sticker?: StickerRef;
  gif?: RichGif;
  /** Of a forum post, like the tags. */
  title?: string;
  tags?: string[];
  customEmoji?: CustomExpressionRef[];
  customSticker?: CustomExpressionRef;
  origin?: ForwardOrigin;
  embeds?: Embed[];
  buttons?: MessageButton[];
  webhook?: WebhookIdentity;
  /** The text only repeats what the embeds say. */
  textFromEmbeds?: true;
  giveaway?: Giveaway;
  /** The chosen poll options of each voter. */
  votes?: Record<string, string[]>;
  /** The voters who asked not to be named. */
  votePrivacy?: Record<string, true>;
  pollClosed?: true;
}
