/** The order of a list, changed by hand. Where nothing can be moved, it is an unchanged copy. */
export function moveListItem<Item>(items: readonly Item[], from: number, to: number): Item[] {
  const [item] = items.slice(from, from + 1);
  if (from < 0 || item === undefined) return [...items];
  return items.toSpliced(from, 1).toSpliced(Math.max(0, to), 0, item);
}

export function moveByOffset<Item>(items: readonly Item[], item: Item, offset: number): Item[] {
  const from = items.indexOf(item);
  return moveListItem(items, from, from + offset);
}
