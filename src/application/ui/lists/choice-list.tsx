/**
 * A list to choose from, with the field that searches it: in what is known already, or by asking the service once the
 * writer pauses.
 */
import { useMemo, useState } from "react";
import { textFinder } from "../../../../contract/text/searching";
import type { ChoiceGroup, ChoiceSource } from "./choice-kinds";
import { Choices, type ChoicesProps } from "./choices";
import { useSearch } from "./list-data";

type OwnProps<Item> = Omit<ChoicesProps<Item>, "search" | "groups">;

interface ChoiceListProps<Item> extends OwnProps<Item> {
  from: ChoiceSource<Item>;
  /** Stands there until something is typed. Without it the service is asked for all there is. */
  start?: readonly ChoiceGroup<Item>[];
}

export function ChoiceList<Item>({ from, start, ...list }: ChoiceListProps<Item>) {
  if (typeof from === "function") return <FoundChoices {...list} ask={from} start={start} />;
  return <KnownChoices {...list} groups={from} />;
}

interface KnownChoicesProps<Item> extends OwnProps<Item> {
  groups: readonly ChoiceGroup<Item>[];
}

function KnownChoices<Item>({ groups, ...list }: KnownChoicesProps<Item>) {
  const { nameOf } = list;
  const [typed, setTyped] = useState("");
  const words = typed.trim();
  const found = useMemo(() => {
    if (!words) return groups;
    const isFound = textFinder(words);
    return groups.map((group) => ({ ...group, items: group.items.filter((item) => isFound(nameOf(item))) }));
  }, [groups, nameOf, words]);
  return <Choices {...list} search={{ typed, setTyped, isCurrent: true }} groups={found} />;
}

interface FoundChoicesProps<Item> extends OwnProps<Item>, Pick<ChoiceListProps<Item>, "start"> {
  ask: (words: string) => Promise<readonly ChoiceGroup<Item>[]>;
}

function FoundChoices<Item>({ ask, start, ...list }: FoundChoicesProps<Item>) {
  const hasStart = start !== undefined;
  const search = useSearch(async (words) => (words || !hasStart ? ask(words) : []), [ask, hasStart]);
  if (hasStart && !search.typed.trim()) {
    return <Choices {...list} search={{ ...search, isCurrent: true }} groups={start} />;
  }
  return <Choices {...list} search={search} groups={search.data ?? []} error={list.error ?? search.error} />;
}
