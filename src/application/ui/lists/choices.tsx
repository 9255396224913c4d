/**
 * The rows that can be chosen, under the field that searches them. The focus stays in the field: the arrow keys lead
 * through the rows, and Enter takes one.
 */
import { Check } from "lucide-react";
import { type KeyboardEvent, useId, useLayoutEffect, useState } from "react";
import { ErrorBanner } from "../forms/forms";
import { SearchField } from "../forms/search-field";
import { SkeletonRows } from "../skeleton";
import type { ChoiceGroup, ChoiceKind } from "./choice-kinds";
import { DrawnRows } from "./drawn-rows";
import type { SearchState } from "./list-data";
import { rowAfterKey } from "./row-steps";
import "./choices.css";

const ROW_HEIGHTS = { "person-row": "var(--row-person)", "list-row": "var(--row)" } as const;
/** What the service takes. */
const LONGEST_SEARCH = 40;

/** What choosing a row will do, has done, or that there is nothing to do. */
export interface ChoiceEffect {
  text: string;
  state: "offered" | "done" | "none";
}

export interface ChoicesProps<Item> extends ChoiceKind<Item> {
  /** What there is to choose from. */
  label: string;
  search: SearchState;
  groups: readonly ChoiceGroup<Item>[];
  /** Why nothing could be found, or the last choice couldn't be carried out. */
  error?: string | null;
  /** All are, without it. */
  isOffered?: (item: Item) => boolean;
  /** How many are shown at once. */
  most?: number;
  isChosen?: (item: Item) => boolean;
  /** More than one may be chosen. */
  multiple?: boolean;
  /** The field is empty again after a choice, for the next one. */
  clears?: boolean;
  isDisabled?: (item: Item) => boolean;
  effect?: (item: Item) => ChoiceEffect | null;
  onPick: (item: Item) => void;
}

export function Choices<Item>(props: ChoicesProps<Item>) {
  const { searchLabel, placeholder = searchLabel, search, empty, error = null, look } = props;
  const id = useId();
  const groups = offeredGroups(props);
  const items = groups.flatMap((group) => group.items);
  const active = useActiveItem(items, props);

  const pick = (item: Item) => {
    if (props.clears) search.setTyped("");
    props.onPick(item);
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === "Enter") {
      // A form around would be sent while its answers are still looked for.
      event.preventDefault();
      const { item } = active;
      if (search.isCurrent && item !== undefined && !props.isDisabled?.(item)) pick(item);
    } else if (active.move(event.key)) event.preventDefault();
  };
  const isEmpty = items.length === 0 && error === null;
  return (
    <div className="choices">
      <SearchField
        label={searchLabel}
        placeholder={placeholder}
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={items.length > 0}
        aria-controls={id}
        aria-activedescendant={active.key === null ? undefined : `${id}-${active.key}`}
        autoComplete="off"
        maxLength={LONGEST_SEARCH}
        data-autofocus
        value={search.typed}
        onValue={search.setTyped}
        onKeyDown={press}
      />
      <ErrorBanner text={error} />
      {isEmpty && !search.isCurrent && <SkeletonRows of={look === "person-row" ? "people" : "names"} />}
      {isEmpty && search.isCurrent && (
        <div className="choices-empty" role="status">
          {empty(search.typed.trim())}
        </div>
      )}
      <Options {...props} id={id} groups={groups} activeKey={active.key} onPick={pick} />
    </div>
  );
}

interface OptionsProps<Item> extends ChoicesProps<Item> {
  id: string;
  activeKey: string | null;
}

function Options<Item>(props: OptionsProps<Item>) {
  const { id, label, search, groups, keyOf, look, multiple, activeKey } = props;
  useLayoutEffect(() => {
    if (activeKey !== null)
      document.getElementById(`${id}-${activeKey}`)?.scrollIntoView({ block: "nearest" });
  }, [id, activeKey]);
  return (
    <div
      id={id}
      className="choices-rows"
      role="listbox"
      aria-label={label}
      aria-multiselectable={multiple}
      aria-busy={!search.isCurrent}
      hidden={groups.length === 0}
    >
      {groups.map(({ key: groupKey, title, items }) => (
        // biome-ignore lint/a11y/useSemanticElements: a group of options has no element of its own
        <div key={groupKey} role="group" aria-label={title ?? label}>
          {title !== null && (
            <div className="group-heading" aria-hidden>
              {title}
            </div>
          )}
          <DrawnRows
            role="presentation"
            items={items}
            keyOf={keyOf}
            rowHeight={ROW_HEIGHTS[look]}
            held={activeKey}
          >
            {(item, key, index) => (
              <li key={key} role="presentation">
                <Option
                  {...props}
                  id={`${id}-${key}`}
                  item={item}
                  isActive={key === activeKey}
                  place={index + 1}
                  count={items.length}
                />
              </li>
            )}
          </DrawnRows>
        </div>
      ))}
    </div>
  );
}

interface OptionProps<Item> extends ChoicesProps<Item> {
  id: string;
  item: Item;
  isActive: boolean;
  place: number;
  count: number;
}

function Option<Item>(props: OptionProps<Item>) {
  const { id, item, isActive, place, count, look, row, isChosen, isDisabled, effect, onPick } = props;
  const { text, state } = effect?.(item) ?? {};
  const isMarked = isChosen?.(item) ?? state === "done";
  return (
    <button
      type="button"
      id={id}
      role="option"
      className={isActive ? `${look} choices-active` : look}
      aria-selected={isChosen?.(item) ?? isActive}
      aria-posinset={place}
      aria-setsize={count}
      tabIndex={-1}
      disabled={isDisabled?.(item)}
      // The field keeps the focus, and with it a phone its keyboard.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onPick(item)}
    >
      {row(item)}
      {text && (
        <span className={state === "offered" ? "button secondary small" : "choices-note"}>{text}</span>
      )}
      {isMarked && <Check size={16} aria-hidden />}
    </button>
  );
}

function offeredGroups<Item>({ groups, isOffered, most }: ChoicesProps<Item>): ChoiceGroup<Item>[] {
  let left = most ?? Number.POSITIVE_INFINITY;
  return groups.flatMap((group) => {
    const items = (isOffered ? group.items.filter(isOffered) : group.items).slice(0, left);
    left -= items.length;
    return items.length > 0 ? [{ ...group, items }] : [];
  });
}

/** The row that Enter takes: where the arrow keys have led, or the first one that was found. */
function useActiveItem<Item>(items: readonly Item[], { search, keyOf, isChosen }: ChoicesProps<Item>) {
  const { typed, isCurrent } = search;
  const [pointed, setPointed] = useState(() => {
    const chosen = isChosen && items.find(isChosen);
    return { typed, key: chosen === undefined ? null : keyOf(chosen) };
  });
  const pointedAt = pointed.typed === typed ? items.findIndex((item) => keyOf(item) === pointed.key) : -1;
  const at = pointedAt < 0 && typed.trim() && isCurrent ? 0 : pointedAt;
  const item = items[at];
  return {
    item,
    key: item === undefined ? null : keyOf(item),
    /** Answers whether the key was meant for the list. In a text, Home and End lead through its letters. */
    move(key: string): boolean {
      if (typed && (key === "Home" || key === "End")) return false;
      const next = items[rowAfterKey(key, at, items.length) ?? -1];
      if (next === undefined) return false;
      setPointed({ typed, key: keyOf(next) });
      return true;
    },
  };
}
