import type { AppState } from "./app-state";

/**
 * A selector for a value that takes some working out: it does so once for all who watch, and again only when one
 * of the slices that the value is made of has been replaced.
 */
export function selector<Slice extends keyof AppState, Value>(
  slices: readonly Slice[],
  derive: (state: Pick<AppState, Slice>) => Value,
): (state: AppState) => Value {
  let last: { inputs: AppState[Slice][]; value: Value } | null = null;
  return (state) => {
    const inputs = slices.map((slice) => state[slice]);
    if (!last?.inputs.every((input, index) => input === inputs[index]))
      last = { inputs, value: derive(state) };
    return last.value;
  };
}
