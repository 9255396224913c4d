/**
 * Divides the rows of a timeline into blocks of about a page. The browser skips the blocks that are out of sight, and a
 * new message draws one block only.
 */
import { commonStart } from "./common-start";

const BLOCK_SIZE = 60;

export interface MessageBlock<Row> {
  name: string;
  rows: readonly Row[];
}

/** A row stays in the block in which it was first drawn, for as long as the answered function lives. */
export function createBlockPlan<Row>(
  idOf: (row: Row) => string,
): (rows: readonly Row[]) => readonly MessageBlock<Row>[] {
  /** Blocks have the name of the row that began them. */
  const nameOf = new Map<string, string>();
  let last: { rows: readonly Row[]; blocks: readonly MessageBlock<Row>[] } = { rows: [], blocks: [] };
  return (rows) => {
    // Those that come back with an older page belong to its block, and change nothing in the one that is on screen.
    if (rows.length < last.rows.length) forgetAllBut(new Set(rows.map(idOf)));
    const settled = settledBlocks(last.blocks, commonStart(last.rows, rows));
    const others = rows.slice(settled.reduce((sum, block) => sum + block.rows.length, 0));
    const names = new Set<string | undefined>(settled.map(({ name }) => name));
    // A row that has moved away from its block: all blocks are looked through again.
    const hasMoved = others.some((row) => names.has(nameOf.get(idOf(row))));
    const blocks = hasMoved ? divide(rows) : [...settled, ...divide(others)];
    last = { rows, blocks };
    return blocks;
  };

  function forgetAllBut(ids: ReadonlySet<string>): void {
    for (const id of nameOf.keys()) if (!ids.has(id)) nameOf.delete(id);
  }

  function divide(rows: readonly Row[]): MessageBlock<Row>[] {
    const isKnown = (row: Row) => nameOf.has(idOf(row));
    const firstKnown = rows.findIndex(isKnown);
    const lastKnown = rows.findLastIndex(isKnown);
    const blocks = new Map<string, Row[]>();
    let name = "";
    let block: Row[] = [];
    for (const [index, row] of rows.entries()) {
      const id = idOf(row);
      const known = nameOf.get(id);
      const isFull = blocks.size === 0 || block.length >= BLOCK_SIZE;
      const isAtEdge = index <= firstKnown || index > lastKnown;
      const isNew = known === undefined ? isFull && isAtEdge : known !== name && !blocks.has(known);
      if (isNew) {
        name = known ?? id;
        block = [];
        blocks.set(name, block);
      }
      nameOf.set(id, name);
      block.push(row);
    }
    return [...blocks].map(([blockName, blockRows]) => ({ name: blockName, rows: blockRows }));
  }
}

/** Those that lie wholly among so many first rows. The one after them may be growing. */
function settledBlocks<Row>(
  blocks: readonly MessageBlock<Row>[],
  sameRows: number,
): readonly MessageBlock<Row>[] {
  let end = 0;
  const open = blocks.findIndex(({ rows }) => {
    end += rows.length;
    return end >= sameRows;
  });
  return open < 0 ? [] : blocks.slice(0, open);
}
