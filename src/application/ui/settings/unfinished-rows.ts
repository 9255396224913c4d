/** Whether a row of a list that is being written can be saved. A blank one isn't missed. */
export type RowState = "whole" | "unfinished" | "blank";

/** A list after a save: what isn't finished stays in its place, as it was typed. */
export function keepUnfinished<Row>(
  typed: readonly Row[],
  saved: readonly Row[],
  stateOf: (row: Row) => RowState,
): readonly Row[] {
  const rest = [...saved];
  return typed.flatMap((row) => {
    const state = stateOf(row);
    if (state === "whole") return rest.splice(0, 1);
    return state === "unfinished" ? [row] : [];
  });
}
