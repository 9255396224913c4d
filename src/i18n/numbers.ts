/** How amounts read in the user's language. */
import { formatterLocale } from "./dates";
import { currentTexts } from "./text";

const KIB = 1024;
const MIB = 1024 * KIB;
const GIB = 1024 * MIB;

export function formatMemberCount(count: number): string {
  return currentTexts()(count === 1 ? "members_one" : "members_n", { n: count });
}

/** With its thousands set apart. */
export function formatCount(count: number): string {
  return count.toLocaleString(formatterLocale());
}

export function formatByteSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < MIB) return `${decimal(bytes / KIB, bytes < 10 * KIB ? 1 : 0)} KB`;
  if (bytes < GIB) return `${decimal(bytes / MIB, 1)} MB`;
  return `${decimal(bytes / GIB, 1)} GB`;
}

/** With the language's decimal mark, but in the digits that belong to the Latin letters of the unit. */
function decimal(value: number, fractionDigits: number): string {
  return value.toLocaleString(formatterLocale(), {
    minimumFractionDigits: fractionDigits,
    maximumFractionDigits: fractionDigits,
    useGrouping: false,
    numberingSystem: "latn",
  });
}
