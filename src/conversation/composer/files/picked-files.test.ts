import { expect, it } from "vitest";
import { sortPicked } from "./picked-files";

const MOST_BYTES = 3 * 1_048_576;
const sized = (size: number, name = `${size}`) => ({ name, size }) as File;
const several = (count: number) => Array.from({ length: count }, (_, at) => sized(1, `${at}`));

it.each<[string, File[], number, string[], string[]]>([
  [
    "twelve",
    several(12),
    0,
    ["0", "1", "2", "3", "4", "5", "6", "7", "8", "9"],
    ["Extra files were left out"],
  ],
  ["three beside eight that wait", several(3), 8, ["0", "1"], ["Extra files were left out"]],
  ["one at the limit", [sized(MOST_BYTES)], 0, [`${MOST_BYTES}`], []],
  [
    "an empty and a large one among others",
    [sized(0, "empty"), sized(MOST_BYTES + 1, "film.mp4"), sized(5, "notes")],
    0,
    ["notes"],
    ["Empty files cannot be sent.", '"film.mp4" is larger than this server accepts (3 MB per file).'],
  ],
])("takes what can be sent of %s, and says what can't", (_case, picked, waiting, accepted, told) => {
  const sorted = sortPicked(picked, waiting, MOST_BYTES);
  expect(sorted.accepted.map(({ name }) => name)).toEqual(accepted);
  expect(sorted.notices).toHaveLength(told.length);
  for (const [at, text] of told.entries()) expect(sorted.notices[at]?.text).toContain(text);
});
