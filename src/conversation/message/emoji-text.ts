import { findShortcodeSpans } from "../../../contract/messages/expression-rules";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";

const LONGEST_TEXT = 24;
const ONE_TO_THREE_EMOJI =
  /^(?:\p{Extended_Pictographic}(?:\u200D\p{Extended_Pictographic}|\uFE0F|\p{Emoji_Modifier})*\s*){1,3}$/u;

/** A text of nothing but a few emoji, a community's own among them, is shown large. */
export function isOneToThreeEmoji(text: string, customEmoji: readonly CustomExpressionRef[] = []): boolean {
  const spans = findShortcodeSpans(text, customEmoji);
  if (spans.length > 3) return false;
  const symbols = spans.reduceRight((whole, { start, end }) => {
    return `${whole.slice(0, start)}🙂${whole.slice(end)}`;
  }, text);
  const trimmed = symbols.trim();
  return trimmed.length <= LONGEST_TEXT && ONE_TO_THREE_EMOJI.test(trimmed);
}
