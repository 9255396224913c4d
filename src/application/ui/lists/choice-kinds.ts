/** What long lists offer to choose from, and how the things of each kind look in them. */
import type { ReactNode } from "react";

export interface ChoiceGroup<Item> {
  key: string;
  /** Null for rows that stand alone. */
  title: string | null;
  items: readonly Item[];
}

/** All that there is, or what is found for the words that somebody types. A function that means the same stays the same. */
export type ChoiceSource<Item> =
  readonly ChoiceGroup<Item>[] | ((words: string) => Promise<readonly ChoiceGroup<Item>[]>);

export interface ChoiceKind<Item> {
  keyOf: (item: Item) => string;
  /** What it is called, and found by. */
  nameOf: (item: Item) => string;
  /** Two lines beside a picture, or a name beside an icon. */
  look: "person-row" | "list-row";
  row: (item: Item) => ReactNode;
  /** The name of the search field. */
  searchLabel: string;
  /** What the empty field says, where that isn't its name. */
  placeholder?: string;
  /** Why there is nothing to choose. */
  empty: (words: string) => ReactNode;
}

/** What can also stand in a field, or as a chip. */
export interface ChosenKind<Item> extends ChoiceKind<Item> {
  chip: (item: Item) => ReactNode;
}
