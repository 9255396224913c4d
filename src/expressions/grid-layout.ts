/** Where the cells of a long list with titled sections stand, so that only those in sight have to exist. */

export interface GridShape {
  title: string | null;
  count: number;
  /** In pixels. Cells may become a little wider, so that a row is full. */
  cell: { width: number; height: number };
}

export interface PlacedSection extends GridShape {
  top: number;
  /** Of the first row, below the title. */
  rowsTop: number;
  columns: number;
  rows: number;
  height: number;
}

/** A cell by its section and its number there. */
export interface GridPlace {
  section: number;
  index: number;
}

export const TITLE_HEIGHT = 28;

export function placeSections(sections: readonly GridShape[], width: number): PlacedSection[] {
  let end = 0;
  return sections.map((section) => {
    const { title, count, cell } = section;
    const top = end;
    const rowsTop = top + (title === null ? 0 : TITLE_HEIGHT);
    const columns = Math.max(1, Math.floor(width / cell.width));
    const rows = Math.ceil(count / columns);
    end = rowsTop + rows * cell.height;
    return { ...section, top, rowsTop, columns, rows, height: end - top };
  });
}

/** The rows of a section that reach into this stretch of the list. */
export function rowsWithin({ rowsTop, rows, cell }: PlacedSection, from: number, to: number): number[] {
  const first = Math.max(0, Math.floor((from - rowsTop) / cell.height));
  const end = Math.min(rows, Math.ceil((to - rowsTop) / cell.height));
  return Array.from({ length: Math.max(0, end - first) }, (_, step) => first + step);
}

export type GridStep = "next" | "previous" | "down" | "up";

/** Where a step leads from a cell. Null at the ends of the list. */
export function placeBeside(
  sections: readonly Pick<PlacedSection, "columns" | "rows" | "count">[],
  { section, index }: GridPlace,
  step: GridStep,
): GridPlace | null {
  const here = sections[section];
  if (!here) return null;
  const { columns, rows, count } = here;
  const column = index % columns;
  const isLastRow = Math.floor(index / columns) === rows - 1;
  const after = sections.findIndex((other, at) => at > section && other.count > 0);
  const before = sections.findLastIndex((other, at) => at < section && other.count > 0);
  switch (step) {
    case "next":
      if (index + 1 < count) return { section, index: index + 1 };
      return after < 0 ? null : { section: after, index: 0 };
    case "previous":
      return index > 0 ? { section, index: index - 1 } : lastOf(before);
    case "down":
      // The last row may be shorter.
      if (!isLastRow) return { section, index: Math.min(index + columns, count - 1) };
      return after < 0 ? null : { section: after, index: Math.min(column, lastOf(after)?.index ?? 0) };
    case "up": {
      if (index >= columns) return { section, index: index - columns };
      const above = sections[before];
      if (!above) return null;
      return { section: before, index: Math.min((above.rows - 1) * above.columns + column, above.count - 1) };
    }
  }

  function lastOf(at: number): GridPlace | null {
    const { count = 0 } = sections[at] ?? {};
    return count > 0 ? { section: at, index: count - 1 } : null;
  }
}

/** Where the sections are columns of cells of any height, a step aside leads to what stands beside the middle of the cell. */
export function tileBeside(
  columns: readonly (readonly number[])[],
  { section, index }: GridPlace,
  step: GridStep,
): GridPlace | null {
  const here = columns[section] ?? [];
  if (step === "down" || step === "up") {
    const next = step === "down" ? index + 1 : index - 1;
    return next in here ? { section, index: next } : null;
  }
  const beside = step === "next" ? section + 1 : section - 1;
  const others = columns[beside] ?? [];
  if (others.length === 0) return { section, index };
  const middle = here.slice(0, index).reduce((sum, height) => sum + height, (here[index] ?? 0) / 2);
  let end = 0;
  const at = others.findIndex((height) => {
    end += height;
    return end > middle;
  });
  return { section: beside, index: at < 0 ? others.length - 1 : at };
}
