/** Cutting texts that others wrote down to the size that has room for them. */

/** At most this many UTF-16 units, as the service counts, but never half an emoji. */
export function cutText(text: string, longest: number): string {
  return text.slice(0, longest).replace(/[\uD800-\uDBFF]$/, "");
}

export function cleanLine(text: string, longest: number): string {
  return cutText(text.replace(/\s+/g, " ").trim(), longest);
}
