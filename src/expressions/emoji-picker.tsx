/** All emoji, and in a community its own: by category, by what was used last, and by name. */
import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import { SearchField } from "../application/ui/search-field";
import { PHONE_LAYOUT_QUERY } from "../application/ui/viewport";
import { CategoryTabs } from "./category-tabs";
import {
  EMOJI_CATEGORIES,
  type EmojiGroup,
  type EmojiItem,
  emojiWithTone,
  useEmojiCatalog,
} from "./emoji-catalog";
import { rememberRecentEmoji, useEmojiPrefs } from "./emoji-prefs";
import { searchEmoji, searchExpressions } from "./emoji-search";
import { CustomExpressionImage } from "./expression-image";
import { type CustomExpression, type ExpressionList, ofKind } from "./expression-records";
import { type GridSection, SectionGrid, type SectionGridHandle, sectionOf } from "./section-grid";
import { SkinToneButton, SkinTones } from "./skin-tones";
import { useSearchFocus } from "./use-search-focus";
import "./emoji-picker.css";

const LONGEST_QUERY = 60;
const CELL = { width: 34, height: 36 };
/** On phones there is room for the thumb. */
const PHONE_CELL = { width: 42, height: 44 };
const CUSTOM_EMOJI_SIZE = 24;

interface EmojiPickerProps {
  /** Gets the emoji, or the name of a community's own one between two colons. */
  onPick: (emoji: string) => void;
  /** The emoji of the community in which the choice is made. */
  community?: ExpressionList | null;
}

/**
 * Builds search, tone choice, tabs and grid around one list of sections. The query decides which
 * sections there are, the grid reports the current one through `onSection`, and the tabs scroll
 * the grid through its handle.
 */
export default function EmojiPicker({ onPick, community = null }: EmojiPickerProps) {
  const { groups, hasFailed } = useEmojiCatalog();
  const { recent, tone } = useEmojiPrefs();
  const [query, setQuery] = useState("");
  // Decided once at mounting, so the cells keep their size while the picker is open, even if the
  // window crosses the phone breakpoint.
  const [cell] = useState(() => (window.matchMedia(PHONE_LAYOUT_QUERY).matches ? PHONE_CELL : CELL));
  const [isChoosingTone, setChoosingTone] = useState(false);
  // Null until the grid has reported a section; the tabs take the first one present until then.
  const [current, setCurrent] = useState<string | null>(null);
  const field = useSearchFocus();
  const grid = useRef<SectionGridHandle>(null);
  // Spaces at the ends don't count: a query of spaces leaves the categories in view, and going
  // from `cat` to `cat ` doesn't remount the grid, whose key this is.
  const wanted = query.trim();

  // `onPick` is a dependency, so a parent that passes a new function at each render has all
  // sections rebuilt each time.
  const sections = useMemo(() => {
    // Standard emoji pass through here to be remembered as recent. The community's own get
    // `onPick` directly and aren't remembered.
    const pickEmoji = (emoji: string) => {
      rememberRecentEmoji(emoji);
      onPick(emoji);
    };
    const all = { cell, tone, pickEmoji };
    const own = community ? ofKind(community, "emoji") : [];
    // The community's own come first in both cases. While `groups` is null, they and the recent
    // ones can already be browsed, and a search still covers the community's.
    const parts = wanted
      ? [
          customSection(searchExpressions(own, wanted), cell, onPick, "Community emoji search results"),
          itemSection("results", null, searchEmoji(groups ?? [], wanted), all),
        ]
      : [
          customSection(own, cell, onPick),
          emojiSection("recent", recent, all),
          ...(groups ?? []).map(({ id, items }) => itemSection(id, titleOf(id), items, all)),
        ];
    // Others rely on empty sections being gone: the tabs treat the rest as present, the note takes
    // an empty list for no match, and Enter picks from the first section.
    return parts.filter(({ count }) => count > 0);
  }, [groups, community, recent, tone, cell, wanted, onPick]);

  const pressKey = (event: KeyboardEvent) => {
    // Enter and the arrows belong to the input method while it is composing; without this,
    // confirming a word would pick an emoji.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") {
      event.preventDefault();
      grid.current?.enter();
    } else if (event.key === "Enter" && wanted) {
      event.preventDefault();
      // Takes the first hit, which is a community emoji if one matches. When nothing was found,
      // the `?.` chain ends without picking.
      sections[0]?.cells(0, 1)[0]?.pick();
    }
  };
  // The ref is on the element around the search field, so the input has to be looked up inside it.
  const focusSearch = () => field.current?.querySelector("input")?.focus();
  return (
    <div className="emoji-picker">
      <div ref={field} className="emoji-picker-head">
        <SearchField
          small
          label="Search emoji"
          maxLength={LONGEST_QUERY}
          value={query}
          onValue={(value) => setQuery(value.slice(0, LONGEST_QUERY))}
          onKeyDown={pressKey}
        />
        <SkinToneButton
          tone={tone}
          isOpen={isChoosingTone}
          onToggle={() => setChoosingTone(!isChoosingTone)}
        />
      </div>
      {isChoosingTone && <SkinTones tone={tone} onDone={() => setChoosingTone(false)} />}
      {!wanted && (
        <CategoryTabs
          hasCommunity={community !== null}
          present={sections.map(({ id }) => id)}
          current={current ?? sections[0]?.id}
          onChoose={(id) => grid.current?.scrollTo(id)}
        />
      )}
      <Note groups={groups} hasFailed={hasFailed} wanted={wanted} isEmpty={sections.length === 0} />
      <SectionGrid
        // What is found begins at the top.
        key={wanted}
        ref={grid}
        sections={sections}
        onSection={setCurrent}
        onLeave={focusSearch}
      />
    </div>
  );
}

interface NoteProps {
  groups: readonly EmojiGroup[] | null;
  hasFailed: boolean;
  wanted: string;
  isEmpty: boolean;
}

/**
 * The order of the checks matters. Failure comes before loading, since `groups` may be null in
 * both cases, and the text about no match waits for the catalog, so a search made during loading
 * isn't reported as fruitless.
 */
function Note({ groups, hasFailed, wanted, isEmpty }: NoteProps) {
  if (hasFailed)
    return <p className="emoji-picker-note">Emoji couldn't be loaded. Recent emoji still work.</p>;
  if (!groups) return <p className="emoji-picker-note">Loading emoji…</p>;
  if (!wanted || !isEmpty) return null;
  return (
    <p className="emoji-picker-note" role="status">
      No emoji match “{wanted}”
    </p>
  );
}

function titleOf(id: string): string {
  return EMOJI_CATEGORIES.find((category) => category.id === id)?.label ?? id;
}

interface AllEmoji {
  cell: GridSection["cell"];
  tone: number;
  pickEmoji: (emoji: string) => void;
}

/**
 * The face and the picked value carry the skin tone, but the key is the plain emoji, so a change
 * of tone keeps every cell's key. A null title still gets a label, "Search results".
 */
function itemSection(
  id: string,
  title: string | null,
  items: readonly EmojiItem[],
  { cell, tone, pickEmoji }: AllEmoji,
): GridSection {
  return sectionOf({ id, title, label: title ?? "Search results", cell }, items, (item) => {
    const emoji = emojiWithTone(item, tone);
    return { key: item.emoji, label: item.name, face: emoji, pick: () => pickEmoji(emoji) };
  });
}

/**
 * Recent emoji were stored as they were picked, tone included, so the current tone isn't applied
 * to them. Only the string is known here, which is why it is key, label and face at once.
 */
function emojiSection(id: string, emoji: readonly string[], { cell, pickEmoji }: AllEmoji): GridSection {
  return sectionOf({ id, title: titleOf(id), cell }, emoji, (face) => {
    return { key: face, label: face, face, pick: () => pickEmoji(face) };
  });
}

/**
 * An emoji named `wave` is handed on as the text `:wave:`, not as its image. The key is its id, so
 * cells stay distinct without relying on names, and `label` is for search results, where the plain
 * title wouldn't fit.
 */
function customSection(
  emoji: readonly CustomExpression[],
  cell: GridSection["cell"],
  onPick: (shortcode: string) => void,
  label?: string,
): GridSection {
  const id = "community";
  return sectionOf({ id, title: titleOf(id), label, cell }, emoji, (expression) => {
    const { id: key, name, sha256 } = expression;
    const shortcode = `:${name}:`;
    const face = <CustomExpressionImage id={key} name={name} sha256={sha256} size={CUSTOM_EMOJI_SIZE} />;
    return { key, label: shortcode, face, pick: () => onPick(shortcode) };
  });
}
