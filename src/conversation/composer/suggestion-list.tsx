/** What is offered over the text field for what is just typed. The focus stays in the field. */
import type { KeyboardEvent, ReactNode } from "react";

export interface Suggestions<Item> {
  items: readonly Item[];
  /** The highlighted one. */
  index: number;
  listId: string;
  onPick: (item: Item) => void;
}

interface SuggestionListProps<Item> extends Suggestions<Item> {
  label: string;
  className?: string;
  keyOf: (item: Item) => string;
  children: (item: Item) => ReactNode;
}

export function SuggestionList<Item>(props: SuggestionListProps<Item>) {
  const { items, index, listId, onPick, label, className, keyOf, children } = props;
  if (items.length === 0) return null;
  return (
    <div
      id={listId}
      className={["composer-list", className].filter(Boolean).join(" ")}
      role="listbox"
      aria-label={label}
    >
      {items.map((item, at) => (
        <button
          key={keyOf(item)}
          ref={at === index ? showRow : undefined}
          id={optionId(listId, at)}
          type="button"
          className="list-row"
          role="option"
          tabIndex={-1}
          aria-selected={at === index}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onPick(item)}
        >
          {children(item)}
        </button>
      ))}
    </div>
  );
}

/** In a low window the list is longer than its room. */
function showRow(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: "nearest" });
}

export function optionId(listId: string, index: number): string {
  return `${listId}-${index}`;
}

interface SuggestionKeys<Item> extends Omit<Suggestions<Item>, "listId"> {
  highlight: (index: number) => void;
  dismiss: () => void;
}

/** Whether the key was meant for the list. */
export function takeSuggestionKey<Item>(event: KeyboardEvent, keys: SuggestionKeys<Item>): boolean {
  const { items, index, onPick, highlight, dismiss } = keys;
  const item = items[index];
  if (item === undefined) return false;
  const isPick = (event.key === "Enter" || event.key === "Tab") && !event.shiftKey;
  if (isPick) onPick(item);
  else if (event.key === "ArrowDown") highlight((index + 1) % items.length);
  else if (event.key === "ArrowUp") highlight((index + items.length - 1) % items.length);
  else if (event.key === "Escape") dismiss();
  else return false;
  event.preventDefault();
  return true;
}
