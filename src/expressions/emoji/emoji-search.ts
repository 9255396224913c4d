/** Finds emoji by the words that people type for them. */
import { foldText } from "../../../contract/text/searching";
import type { EmojiGroup, EmojiItem } from "./emoji-catalog";

const MOST_RESULTS = 120;

/** The closest come first: the very name, names that begin so, names with such words, and what only relates to it. */
export function searchEmoji(
  groups: readonly EmojiGroup[],
  query: string,
  limit = MOST_RESULTS,
): readonly EmojiItem[] {
  const wanted = foldText(query.trim());
  if (wanted === "") return [];
  const terms = wanted.split(/\s+/);
  const ranks: EmojiItem[][] = [[], [], [], []];
  for (const { items } of groups) {
    for (const item of items) ranks[rankOf(item, wanted, terms)]?.push(item);
  }
  return ranks.flat().slice(0, limit);
}

/** -1 for what doesn't match. */
function rankOf(item: EmojiItem, wanted: string, terms: readonly string[]): number {
  const [name, keywords] = [foldText(item.name), foldText(item.keywords)];
  const isIn = (words: readonly string[]) => (term: string) => words.some((word) => word.startsWith(term));
  const nameWords = name.split(/[\s:,]+/);
  if (!terms.every(isIn([...nameWords, ...keywords.split(" ")]))) return -1;
  if (name === wanted) return 0;
  if (name.startsWith(wanted)) return 1;
  return terms.every(isIn(nameWords)) ? 2 : 3;
}

/** A community's own emoji and stickers, found by any part of their names. */
export function searchExpressions<Expression extends { name: string }>(
  expressions: readonly Expression[],
  query: string,
): readonly Expression[] {
  const terms = query.toLowerCase().replace(/[:_]/g, " ").split(/\s+/).filter(Boolean);
  if (terms.length === 0) return expressions;
  return expressions.filter(({ name }) => {
    const words = name.replaceAll("_", " ");
    return terms.every((term) => words.includes(term));
  });
}
