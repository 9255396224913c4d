/** The rules of emoji in text: the short names of a community's own emoji, and what counts as a reaction. */
import type { CustomExpressionRef } from "./message-payload";

const MAX_CUSTOM_EMOJI = 20;
const LONGEST_EMOJI_TEXT = 64;

const SHORTCODE_PATTERN = /:([a-z0-9_]{2,32}):/g;
const LONE_SHORTCODE_PATTERN = /^:([a-z0-9_]{2,32}):$/;

/** The form of each member of a valid reference. */
const REFERENCE_PATTERNS = {
  id: /^(?:emj|stk)_[A-Za-z0-9_-]{1,40}$/,
  orgId: /^[A-Za-z0-9_-]{1,64}$/,
  name: /^[a-z0-9_]{2,32}$/,
  sha256: /^[0-9a-f]{64}$/,
} as const;

export function validExpressionRef(ref: CustomExpressionRef): CustomExpressionRef | null {
  const { id, orgId, name, sha256 } = REFERENCE_PATTERNS;
  const isValid = id.test(ref.id) && orgId.test(ref.orgId) && name.test(ref.name) && sha256.test(ref.sha256);
  return isValid ? ref : null;
}

/** What a message says of a community's emoji or sticker. */
export function toExpressionRef(expression: CustomExpressionRef): CustomExpressionRef {
  const { id, orgId, name, sha256, animated } = expression;
  return { id, orgId, name, sha256, animated };
}

/** The references that a text uses; of those with the same name the first. */
export function extractCustomEmoji(refs: Iterable<CustomExpressionRef>, text: string): CustomExpressionRef[] {
  const wanted = new Set(Array.from(text.matchAll(SHORTCODE_PATTERN), ([, name]) => name));
  const used: CustomExpressionRef[] = [];
  for (const ref of refs) {
    // Taking the name away keeps the second reference of that name out.
    if (validExpressionRef(ref) && wanted.delete(ref.name)) used.push(ref);
  }
  return used.slice(0, MAX_CUSTOM_EMOJI);
}

export interface ShortcodeSpan {
  start: number;
  /** Exclusive. */
  end: number;
  ref: CustomExpressionRef;
}

/** Where a text names one of these references; of those with the same name the last. */
export function findShortcodeSpans(text: string, refs: readonly CustomExpressionRef[]): ShortcodeSpan[] {
  if (refs.length === 0) return [];
  const byName = new Map(refs.map((ref) => [ref.name, ref]));
  return Array.from(text.matchAll(SHORTCODE_PATTERN)).flatMap(({ 0: shortcode, 1: name = "", index }) => {
    const ref = byName.get(name);
    return ref ? { start: index, end: index + shortcode.length, ref } : [];
  });
}

/** The name in a text that is nothing but one shortcode. */
export function parseLoneShortcode(text: string): string | null {
  return LONE_SHORTCODE_PATTERN.exec(text)?.[1] ?? null;
}

/** Shortcodes are for the channels of communities, whose emoji they name. */
export function isValidReactionEmoji(text: string, allowShortcodes: boolean): boolean {
  return isEmojiOnlyText(text) || (allowShortcodes && parseLoneShortcode(text) !== null);
}

/** Symbols and digits count as emoji; a letter only does with the sign behind it that asks for its picture. */
export function isEmojiOnlyText(text: string): boolean {
  return text.length <= LONGEST_EMOJI_TEXT && /^(?:\p{L}\uFE0F|[^\p{L}\p{Cc}\s])+$/u.test(text);
}
