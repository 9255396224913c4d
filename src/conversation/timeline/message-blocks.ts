/**
 * Divides the rows of a timeline into blocks of about a page. The browser skips the blocks that are out of sight, and a
 * new message draws one block only.
 */
const BLOCK_SIZE = 60;

export interface MessageBlock<Row> {
  name: string;
  rows: readonly Row[];
}

/** A row stays in the block in which it was first drawn, for as long as the answered function lives. */
export function createBlockPlan<Row>(
  idOf: (row: Row) => string,
): (rows: readonly Row[]) => MessageBlock<Row>[] {
  /** Blocks have the name of the row that began them. */
  const nameOf = new Map<string, string>();
  return (rows) => {
    const isKnown = (row: Row) => nameOf.has(idOf(row));
    const firstKnown = rows.findIndex(isKnown);
    const lastKnown = rows.findLastIndex(isKnown);
    const blocks = new Map<string, Row[]>();
    let name = "";
    let block: Row[] = [];
    const begin = (next: string) => {
      name = next;
      block = [];
      blocks.set(name, block);
    };
    for (const [index, row] of rows.entries()) {
      const id = idOf(row);
      const known = nameOf.get(id);
      const isFull = blocks.size === 0 || block.length >= BLOCK_SIZE;
      const isAtEdge = index <= firstKnown || index > lastKnown;
      if (known === name) block.push(row);
      else {
        if (known !== undefined && !blocks.has(known)) begin(known);
        else if (known === undefined && isFull && isAtEdge) begin(id);
        nameOf.set(id, name);
        block.push(row);
      }
    }
    return [...blocks].map(([blockName, blockRows]) => ({ name: blockName, rows: blockRows }));
  };
}
