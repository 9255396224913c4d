const LONGEST_TEXT = 24;
const ONE_TO_THREE_EMOJI =
  /^(?:\p{Extended_Pictographic}(?:\u200D\p{Extended_Pictographic}|\uFE0F|\p{Emoji_Modifier})*\s*){1,3}$/u;

/** A text of nothing but a few emoji is shown large. */
export function isOneToThreeEmoji(text: string): boolean {
  const trimmed = text.trim();
  return trimmed.length <= LONGEST_TEXT && ONE_TO_THREE_EMOJI.test(trimmed);
}
