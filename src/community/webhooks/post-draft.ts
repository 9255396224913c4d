/**
 * A post as somebody puts it together: text, coloured boxes, link buttons, and in a forum a title. All of it is kept as
 * it was typed; only what is posted is tidied up.
 */
import { EMBED_LIMITS } from "../../../contract/messages/embed-limits";
import { sanitizeButtons, sanitizeEmbeds } from "../../application/messages/rich/bot-fields";
import type { Embed, MessageButton } from "../../application/messages/rich-content";

/** Lengths in characters, where an emoji is one. */
export const POST_BUILDER_LIMITS = {
  content: 2000,
  boxes: EMBED_LIMITS.embeds,
  title: EMBED_LIMITS.title,
  description: EMBED_LIMITS.description,
  author: EMBED_LIMITS.authorName,
  footer: EMBED_LIMITS.footer,
  /** All boxes together. */
  allBoxes: 6000,
  buttons: EMBED_LIMITS.buttons,
  buttonLabel: EMBED_LIMITS.buttonLabel,
  emoji: EMBED_LIMITS.emoji,
  threadName: 100,
  /** In UTF-16 units. */
  json: 100_000,
} as const;

/** What every field for an address has. */
export const ADDRESS_INPUT = {
  placeholder: "https://",
  maxLength: EMBED_LIMITS.url,
  dir: "ltr",
  autoComplete: "off",
  spellCheck: false,
} as const;

export const USUAL_COLOUR = "#5865f2";

export interface PostBoxDraft {
  /** Tells the boxes apart while they are edited. */
  key: string;
  color: string;
  title: string;
  description: string;
  /** Where the title leads. */
  url: string;
  author: string;
  image: string;
  thumbnail: string;
  footer: string;
}

export interface PostButtonDraft {
  key: string;
  emoji: string;
  label: string;
  url: string;
}

export interface PostDraft {
  content: string;
  boxes: readonly PostBoxDraft[];
  buttons: readonly PostButtonDraft[];
  /** The title of a forum post. */
  threadName: string;
}

let lastKey = 0;

function nextKey(kind: string): string {
  lastKey += 1;
  return `${kind}-${lastKey}`;
}

export function newPostBox(color = ""): PostBoxDraft {
  const texts = { title: "", description: "", url: "", author: "", image: "", thumbnail: "", footer: "" };
  return { key: nextKey("box"), color, ...texts };
}

export function newPostButton(): PostButtonDraft {
  return { key: nextKey("button"), emoji: "", label: "", url: "" };
}

export function defaultPostDraft(communityName: string): PostDraft {
  return {
    content: "",
    threadName: "",
    boxes: [
      {
        ...newPostBox(USUAL_COLOUR),
        title: `Welcome to ${communityName}!`,
        description: "Say hi in the chat and make yourself at home.",
      },
      {
        ...newPostBox("#f0b232"),
        title: "Rules",
        description: ["1. Be kind.", "2. No spam.", "3. Keep it on topic."].join("\n"),
      },
    ],
    buttons: [
      { ...newPostButton(), emoji: "📜", label: "Terms", url: "https://example.com/terms" },
      { ...newPostButton(), emoji: "🛡️", label: "Guidelines", url: "https://example.com/guidelines" },
    ],
  };
}

interface PostedBox {
  title?: string;
  description?: string;
  url?: string;
  color?: number;
  author?: { name: string };
  image?: { url: string };
  thumbnail?: { url: string };
  footer?: { text: string };
}

interface PostedButton {
  label?: string;
  emoji?: string;
  url: string;
}

export interface PostPayload {
  content?: string;
  embeds?: PostedBox[];
  buttons?: PostedButton[];
  thread_name?: string;
}

export function buildPostPayload({ content, boxes, buttons, threadName }: PostDraft): PostPayload {
  const embeds = boxes.map(postedBox).filter((box) => Object.keys(box).length > 0);
  const links = buttons.filter(({ label, emoji, url }) => [label, emoji, url].some((text) => text.trim()));
  return {
    ...given("content", content),
    ...(embeds.length > 0 && { embeds }),
    ...(links.length > 0 && { buttons: links.map(postedButton) }),
    ...given("thread_name", threadName),
  };
}

function postedBox(box: PostBoxDraft): PostedBox {
  const [author, image, thumbnail, footer] = [box.author, box.image, box.thumbnail, box.footer].map((text) =>
    text.trim(),
  );
  const color = parseBoxColor(box.color);
  return {
    ...given("title", box.title),
    ...given("description", box.description),
    ...given("url", box.url),
    ...(color !== null && { color }),
    ...(author && { author: { name: author } }),
    ...(image && { image: { url: image } }),
    ...(thumbnail && { thumbnail: { url: thumbnail } }),
    ...(footer && { footer: { text: footer } }),
  };
}

function postedButton({ label, emoji, url }: PostButtonDraft): PostedButton {
  return { ...given("label", label), ...given("emoji", emoji), url: url.trim() };
}

/** A member with a trimmed text, or nothing when that is blank. */
function given<Name extends string>(name: Name, text: string): { [Member in Name]?: string } {
  const trimmed = text.trim();
  return (trimmed ? { [name]: trimmed } : {}) as { [Member in Name]?: string };
}

export function postDraftToJson(draft: PostDraft): string {
  return JSON.stringify(buildPostPayload(draft), null, 2);
}

/** Null unless it is six hexadecimal digits, with or without the "#" in front. */
export function parseBoxColor(text: string): number | null {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1];
  return digits === undefined ? null : Number.parseInt(digits, 16);
}

/** What a message shows of it, which leaves out what isn't safe or has no words. */
export function previewPostContent(draft: PostDraft): { embeds: Embed[]; buttons: MessageButton[] } {
  const { embeds, buttons = [] } = buildPostPayload(draft);
  return {
    embeds: sanitizeEmbeds(embeds),
    buttons: sanitizeButtons(buttons.map((button) => ({ kind: "link", ...button }))),
  };
}

export function codePointLength(text: string): number {
  return [...text.trim()].length;
}
