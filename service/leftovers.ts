/**
 * Records that nothing leads to any more, such as what a deleted account had saved. There may be thousands of them, so most
 * go once others have been served.
 */
import { notedWork } from "./in-pieces";
import type { Service } from "./service";
import type { Index, Range } from "./store/large-table";
import type { Stored } from "./store/table";

interface LeftoverRecord {
  id: string;
  table: string;
  /** Those of the index by which they are found. */
  members: readonly string[];
  where: object;
  range?: object;
}

const PIECE = 100;

function leftoverTable({ store }: Pick<Service, "store">) {
  return store.table<LeftoverRecord>("leftovers");
}

/** Nothing may find them by another way, nor add to them. */
export function removeLater<T extends Stored, K extends keyof T & string>(
  service: Service,
  index: Index<T, K>,
  where: Partial<Pick<T, K>>,
  range?: Range<Pick<T, K>>,
): void {
  if (index.removeSome(where, PIECE, range) < PIECE) return;
  const { name: table, order: members } = index;
  const id = JSON.stringify([table, where, range]);
  leftovers.begin(service, { id, table, members, where, range }, 0);
}

export const leftovers = notedWork(
  "Removing what is left over",
  leftoverTable,
  ({ store }, { table, members, where, range }) => {
    const index = store.largeTable<Stored>(table).index(...(members as "id"[]));
    return index.removeSome(where, PIECE, range) === PIECE;
  },
);
