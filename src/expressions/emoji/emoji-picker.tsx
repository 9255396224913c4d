/** All emoji, and in a community its own: by category, by what was used last, and by name. */
import { type KeyboardEvent, useMemo, useRef, useState } from "react";
import type { ExpressionList } from "../../../contract/communities/expression-records";
import { cutText } from "../../../contract/text/cutting";
import { useEngine } from "../../application/state/engine-context";
import { SearchField } from "../../application/ui/forms/search-field";
import { PHONE_LAYOUT_QUERY } from "../../application/ui/viewport";
import { stepIntoGrid } from "../grid-keys";
import { expressionsOfKind } from "../library/expression-lists";
import { SectionGrid, type SectionGridHandle } from "../section-grid";
import { useSearchFocus } from "../use-search-focus";
import { CategoryTabs } from "./category-tabs";
import { type EmojiGroup, useEmojiCatalog } from "./emoji-catalog";
import { rememberRecentEmoji, useEmojiPrefs } from "./emoji-prefs";
import { allSections, foundSections } from "./emoji-sections";
import { SkinToneButton, SkinTones } from "./skin-tones";
import "./emoji-picker.css";

const LONGEST_QUERY = 60;
const CELL = { width: 34, height: 36 };
/** On phones there is room for the thumb. */
const PHONE_CELL = { width: 42, height: 44 };

interface EmojiPickerProps {
  /** Gets the emoji, or the name of a community's own one between two colons. */
  onPick: (emoji: string) => void;
  /** The emoji of the community in which the choice is made. */
  community?: ExpressionList | null;
}

export default function EmojiPicker({ onPick, community = null }: EmojiPickerProps) {
  const engine = useEngine();
  const { groups, hasFailed } = useEmojiCatalog();
  const { recent, tone } = useEmojiPrefs();
  const [query, setQuery] = useState("");
  const [cell] = useState(() => (window.matchMedia(PHONE_LAYOUT_QUERY).matches ? PHONE_CELL : CELL));
  const [isChoosingTone, setChoosingTone] = useState(false);
  const [current, setCurrent] = useState<string | null>(null);
  const field = useSearchFocus();
  const grid = useRef<SectionGridHandle>(null);
  const wanted = query.trim();

  const sections = useMemo(() => {
    const choice = {
      groups: groups ?? [],
      own: community ? expressionsOfKind(community, "emoji") : [],
      recent,
      tone,
      cell,
      onEmoji: (emoji: string) => {
        rememberRecentEmoji(engine, emoji);
        onPick(emoji);
      },
      onOwn: onPick,
    };
    return wanted ? foundSections(choice, wanted) : allSections(choice);
  }, [engine, groups, community, recent, tone, cell, wanted, onPick]);

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    stepIntoGrid(event);
    if (event.key !== "Enter" || !wanted) return;
    event.preventDefault();
    sections[0]?.cells(0, 1)[0]?.pick();
  };
  return (
    <div className="emoji-picker">
      <div ref={field} className="emoji-picker-head">
        <SearchField
          small
          label="Search emoji"
          maxLength={LONGEST_QUERY}
          value={query}
          onValue={(value) => {
            setQuery(cutText(value, LONGEST_QUERY));
            setCurrent(null);
          }}
          onKeyDown={pressKey}
        />
        <SkinToneButton
          tone={tone}
          isOpen={isChoosingTone}
          onToggle={() => setChoosingTone(!isChoosingTone)}
        />
      </div>
      {isChoosingTone && (
        <SkinTones
          tone={tone}
          onDone={() => {
            setChoosingTone(false);
            field.current?.querySelector("input")?.focus();
          }}
        />
      )}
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
