/** The rows of a list that keeps still: in which order they stand, and which of them are only left for their place. */
export interface HeldRows<Item> {
  /** What the list answers to: another search has other rows. */
  subject: string;
  /** Of what there is now. */
  keys: readonly string[];
  rows: readonly (readonly [key: string, item: Item])[];
  /** What the user has settled. When it comes again, it is somebody else's doing. */
  settled: ReadonlySet<string>;
}

interface HoldOptions {
  isOwnChange: (key: string) => boolean;
  /** More rows below the last one are in nobody's way. */
  growsAtEnd: boolean;
}

export function beginHolding<Item>(subject: string, now: ReadonlyMap<string, Item>): HeldRows<Item> {
  return { subject, keys: [...now.keys()], rows: [...now], settled: new Set() };
}

export function holdRows<Item>(
  held: HeldRows<Item>,
  now: ReadonlyMap<string, Item>,
  { isOwnChange, growsAtEnd }: HoldOptions,
): HeldRows<Item> {
  const settled = new Set(held.settled);
  const rows = held.rows.filter(([key]) => {
    const isSettled = !now.has(key) && isOwnChange(key);
    if (isSettled) settled.add(key);
    return !isSettled;
  });
  const shown = new Set(rows.map(([key]) => key));
  const keys = [...now.keys()];
  const last = keys.findLastIndex((key) => shown.has(key));
  for (const [at, [key, item]] of [...now].entries()) {
    if (shown.has(key)) continue;
    if (at > last && growsAtEnd) rows.push([key, item]);
    else if (isOwnChange(key) && !settled.has(key)) {
      const before = keys.slice(0, at).findLast((other) => shown.has(other));
      rows.splice(rows.findIndex(([other]) => other === before) + 1, 0, [key, item]);
      shown.add(key);
    }
  }
  return { subject: held.subject, keys, rows, settled };
}
