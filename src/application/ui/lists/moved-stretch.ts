/** The rows of a long list that are drawn, by their numbers; the end may lie beyond the last row. */
export interface Stretch {
  start: number;
  end: number;
}

/**
 * The same rows after others came or went above them. A single row may have moved on its own, so three are asked where
 * they stand now.
 */
export function movedStretch(
  { start, end }: Stretch,
  before: readonly string[],
  now: readonly string[],
): Stretch {
  const last = Math.min(end, before.length) - 1;
  const shifts = [start, Math.floor((start + last) / 2), last].flatMap((at) => {
    const key = before[at];
    const place = key === undefined ? -1 : now.indexOf(key);
    return place < 0 ? [] : [place - at];
  });
  const shift = shifts.sort((one, other) => one - other)[Math.floor(shifts.length / 2)] ?? 0;
  // Above a stretch that begins with the first row stands nothing that could be left out.
  return { start: start === 0 ? 0 : Math.max(0, start + shift), end: Math.max(0, end + shift) };
}
