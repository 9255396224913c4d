/**
 * Keys for a list that is being edited, whose rows are nothing but what is written in them. A row keeps its key while it is
 * typed in, moved and saved: the focus and a second click stay with it, and don't meet what has taken its place.
 */
import { useLayoutEffect, useRef } from "react";
import { jsonEqual } from "./json-equal";

interface KeyedRows {
  rows: readonly unknown[];
  keys: readonly number[];
}

const NO_ROWS: KeyedRows = { rows: [], keys: [] };
let made = 0;

export function useRowKeys(rows: readonly unknown[]): readonly number[] {
  const drawn = useRef(NO_ROWS);
  const keys = keysAfter(drawn.current, rows);
  useLayoutEffect(() => {
    drawn.current = { rows, keys };
  });
  return keys;
}

export function keysAfter(before: KeyedRows, rows: readonly unknown[]): number[] {
  const left = new Map(before.keys.map((key, place) => [place, key]));
  const take = (place: number) => {
    const key = left.get(place);
    left.delete(place);
    return key;
  };
  const same = (row: unknown, place: number) => left.has(place) && jsonEqual(before.rows[place], row);
  const stayed = rows.map((row, place) => (same(row, place) ? take(place) : undefined));
  const moved = rows.map(
    (row, place) => stayed[place] ?? take(before.rows.findIndex((_, other) => same(row, other))),
  );
  // What is left in its place was typed in.
  return moved.map((key, place) => key ?? take(place) ?? ++made);
}
