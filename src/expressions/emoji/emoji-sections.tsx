/** What an emoji picker lists: everything by category, or what is found. */
import type { CustomExpression } from "../../../contract/communities/expression-records";
import { CustomExpressionImage } from "../library/expression-image";
import { type GridSection, gridSection } from "../section-grid";
import { EMOJI_CATEGORIES, type EmojiGroup, type EmojiItem, emojiWithTone } from "./emoji-catalog";
import { searchEmoji, searchExpressions } from "./emoji-search";

const CUSTOM_EMOJI_SIZE = 24;

interface EmojiChoice {
  groups: readonly EmojiGroup[];
  /** The community's own. */
  own: readonly CustomExpression[];
  recent: readonly string[];
  tone: number;
  cell: GridSection["cell"];
  onEmoji: (emoji: string) => void;
  /** Gets a name between two colons. */
  onOwn: (shortcode: string) => void;
}

export function allSections(choice: EmojiChoice): GridSection[] {
  const { groups, own, recent, cell, onEmoji } = choice;
  const recentSection = gridSection({ id: "recent", title: titleOf("recent"), cell }, recent, (emoji) => {
    return { key: emoji, label: emoji, face: emoji, pick: () => onEmoji(emoji) };
  });
  const categories = groups.map(({ id, items }) => itemSection(choice, { id, title: titleOf(id) }, items));
  return filled([ownSection(choice, own), recentSection, ...categories]);
}

export function foundSections(choice: EmojiChoice, query: string): GridSection[] {
  return filled([
    ownSection(choice, searchExpressions(choice.own, query), "Community emoji search results"),
    itemSection(
      choice,
      { id: "found", title: null, label: "Search results" },
      searchEmoji(choice.groups, query),
    ),
  ]);
}

function filled(sections: readonly GridSection[]): GridSection[] {
  return sections.filter(({ count }) => count > 0);
}

function titleOf(id: string): string {
  return EMOJI_CATEGORIES.find((category) => category.id === id)?.label ?? id;
}

function itemSection(
  { cell, tone, onEmoji }: EmojiChoice,
  frame: Pick<GridSection, "id" | "title" | "label">,
  items: readonly EmojiItem[],
): GridSection {
  return gridSection({ ...frame, cell }, items, (item) => {
    const emoji = emojiWithTone(item, tone);
    return { key: item.emoji, label: item.name, face: emoji, pick: () => onEmoji(emoji) };
  });
}

function ownSection(
  { cell, onOwn }: EmojiChoice,
  emoji: readonly CustomExpression[],
  label?: string,
): GridSection {
  const id = "community";
  return gridSection({ id, title: titleOf(id), label, cell }, emoji, (expression) => {
    const { id: key, name, sha256 } = expression;
    const shortcode = `:${name}:`;
    const face = <CustomExpressionImage id={key} name={name} sha256={sha256} size={CUSTOM_EMOJI_SIZE} />;
    return { key, label: shortcode, face, pick: () => onOwn(shortcode) };
  });
}
