/** What counts as an emoji, and when two are the same. */

/** Asks for the picture of a symbol. Keyboards differ in it: they leave it out, or put in too many. */
const PICTURE_MARK = /\uFE0F/g;

// biome-ignore lint/complexity/useRegexLiterals: the compiler's language level has no such flag yet
const EMOJI = new RegExp("^\\p{RGI_Emoji}$", "v");

/** As it is compared and kept as a key: "❤️" and "❤" are one. */
export function bareEmoji(emoji: string): string {
  return emoji.replace(PICTURE_MARK, "");
}

/** With the mark wherever it belongs, as most keyboards write it. */
export function completeEmoji(emoji: string): string {
  return bareEmoji(emoji)
    .replace(/(?!\p{Emoji_Presentation})\p{Extended_Pictographic}(?!\p{Emoji_Modifier})/gu, "$&\uFE0F")
    .replace(/^([\d#*])\u20E3$/, "$1\uFE0F\u20E3");
}

/** One emoji that exists, and nothing else. */
export function isEmoji(text: string): boolean {
  return EMOJI.test(completeEmoji(text));
}
