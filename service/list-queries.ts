/** What the addresses of searches and lists ask for. */
import { cutText } from "../contract/text/cutting";

export function wordsOf(query: URLSearchParams, longest: number, name = "q"): string {
  return cutText((query.get(name) ?? "").trim(), longest);
}

/** Where a page begins. */
export function cursorOf(query: URLSearchParams): number {
  return Math.max(0, Math.trunc(Number(query.get("cursor"))) || 0);
}

export function pageOf<Item>(found: readonly Item[], query: URLSearchParams, size: number) {
  const from = cursorOf(query);
  const next = from + size;
  return { items: found.slice(from, next), nextCursor: next < found.length ? next : null };
}
