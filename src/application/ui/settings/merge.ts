/**
 * Brings together what two people have made of one thing. Lists are taken row by row, and rows member by member, so that
 * only what both have changed is left to be asked about.
 */
import { jsonEqual } from "./json-equal";

interface Merged {
  /** Missing where it is gone. */
  value: unknown;
  /** Both have changed the same, each in their own way. There the preferred one holds. */
  meets: boolean;
}

type Prefers = "mine" | "theirs";
type Row = Readonly<Record<string, unknown>>;
/** The rows by what tells them apart, in their order. */
type Rows = ReadonlyMap<number, unknown>;

export function merge(before: unknown, mine: unknown, theirs: unknown, prefers: Prefers): Merged {
  if (Array.isArray(mine) && Array.isArray(theirs)) {
    return mergeLists(Array.isArray(before) ? before : [], mine, theirs, prefers);
  }
  return choose(before, mine, theirs) ?? { value: prefers === "mine" ? mine : theirs, meets: true };
}

/** Null where both have changed it. */
function choose(before: unknown, mine: unknown, theirs: unknown): Merged | null {
  if (jsonEqual(mine, theirs) || jsonEqual(mine, before)) return { value: theirs, meets: false };
  return jsonEqual(theirs, before) ? { value: mine, meets: false } : null;
}

function mergeRow(before: unknown, mine: unknown, theirs: unknown, prefers: Prefers): Merged {
  const chosen = choose(before, mine, theirs);
  if (chosen || !isRow(mine) || !isRow(theirs)) return chosen ?? merge(before, mine, theirs, prefers);
  const was = new Map(isRow(before) ? Object.entries(before) : []);
  const names = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])];
  const members = names.map((name) => ({ name, ...merge(was.get(name), mine[name], theirs[name], prefers) }));
  const kept = members.filter(({ value }) => value !== undefined);
  return {
    value: Object.fromEntries(kept.map(({ name, value }) => [name, value])),
    meets: members.some(({ meets }) => meets),
  };
}

function mergeLists(
  before: readonly unknown[],
  mine: readonly unknown[],
  theirs: readonly unknown[],
  prefers: Prefers,
): Merged {
  const chosen = choose(before, mine, theirs);
  if (chosen) return chosen;
  const was: Rows = new Map(before.entries());
  const own = keyed(mine, [{ known: was, ways: CHANGED }], before.length);
  const added = new Map([...own].filter(([key]) => !was.has(key)));
  const other = keyed(
    theirs,
    [
      { known: was, ways: CHANGED },
      { known: added, ways: ADDED },
    ],
    before.length + mine.length,
  );

  const isMoved = (rows: Rows) => !isInOrder([...rows.keys()].filter((key) => was.has(key)));
  const bothMoved = isMoved(own) && isMoved(other);
  const leads = bothMoved ? prefers : isMoved(own) ? "mine" : "theirs";
  const keys = leads === "mine" ? inserted(own, other) : inserted(other, own);
  const rows = keys.map((key) => mergeRow(was.get(key), own.get(key), other.get(key), prefers));
  return {
    value: rows.flatMap(({ value }) => (value === undefined ? [] : [value])),
    meets: bothMoved || rows.some(({ meets }) => meets),
  };
}

function isInOrder(keys: readonly number[]): boolean {
  return keys.every((key, place) => place === 0 || key > (keys[place - 1] ?? 0));
}

/** What only the other list has stands behind the same row as there, and behind what was added there. */
function inserted(leading: Rows, other: Rows): number[] {
  const keys = [...leading.keys()];
  let place = 0;
  for (const key of other.keys()) {
    const known = keys.indexOf(key);
    if (known >= 0) {
      place = known + 1;
      continue;
    }
    while (place < keys.length && !other.has(keys[place] ?? 0)) place += 1;
    keys.splice(place, 0, key);
    place += 1;
  }
  return keys;
}

type IsSame = (row: unknown, known: unknown, isInPlace: boolean) => boolean;

const isUnchanged: IsSame = (row, known) => jsonEqual(row, known);
const isNamedAlike: IsSame = (row, known) => {
  const ids = [idOf(row), idOf(known)];
  if (!ids.includes(undefined)) return ids[0] === ids[1];
  return nameOf(row) !== "" && nameOf(row) === nameOf(known);
};
/** What stands in its place was typed in, unless it is known to be another one. */
const isRewritten: IsSame = (row, known, isInPlace) => {
  return isInPlace && (idOf(row) === undefined || idOf(known) === undefined);
};

const CHANGED: readonly IsSame[] = [
  (row, known, isInPlace) => isInPlace && jsonEqual(row, known),
  isUnchanged,
  isNamedAlike,
  isRewritten,
];
const ADDED: readonly IsSame[] = [isUnchanged, isNamedAlike];

interface Search {
  known: Rows;
  ways: readonly IsSame[];
}

/** The surest ways to know a row again come first. What isn't known gets the next number from `fresh` on. */
function keyed(rows: readonly unknown[], searches: readonly Search[], fresh: number): Rows {
  const keys = new Map<number, number>();
  for (const { known, ways } of searches) {
    const left = new Map([...known].map(([key, row], place) => [key, { row, place }]));
    for (const isSame of ways) {
      for (const [place, row] of rows.entries()) {
        if (keys.has(place)) continue;
        const found = [...left].find(([, one]) => isSame(row, one.row, one.place === place));
        if (!found) continue;
        keys.set(place, found[0]);
        left.delete(found[0]);
      }
    }
  }
  return new Map(rows.map((row, place) => [keys.get(place) ?? fresh + place, row]));
}

function isRow(value: unknown): value is Row {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function idOf(row: unknown): unknown {
  return isRow(row) ? (row.id ?? undefined) : undefined;
}

/** The first text of a row is what it is called: a command's name, an emoji, a question. */
function nameOf(row: unknown): string {
  const texts = isRow(row)
    ? Object.entries(row).flatMap(([name, text]) => (name === "id" ? [] : [text]))
    : [row];
  const name = texts.find((text) => typeof text === "string");
  return typeof name === "string" ? name.trim().toLowerCase() : "";
}
