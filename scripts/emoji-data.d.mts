/**
 * The result is JSON text, with the emoji under `groups`.
 */
export function emojiData(): string;
