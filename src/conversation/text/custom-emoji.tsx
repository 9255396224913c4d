/** A community's own emoji inside a text. */
import type { CustomExpressionRef } from "../../application/messages/message-payload";

interface CustomEmojiInlineProps {
  expression: CustomExpressionRef;
  /** In pixels. */
  size: number;
}

/** The name stands in for the picture. */
export function CustomEmojiInline({ expression }: CustomEmojiInlineProps) {
  return `:${expression.name}:`;
}
