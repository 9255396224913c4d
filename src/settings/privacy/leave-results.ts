/** What came of leaving several communities at once, in words. */
import type { LeaveResult } from "../../community/org-api";
import { pluralize } from "../../i18n/pluralize";

/** `names` is what the communities were called when the user chose them. */
export function leaveManyResultLines(
  { left, skippedOwned, notMember }: LeaveResult,
  names: ReadonlyMap<string, string>,
): string[] {
  const named = (ids: readonly string[]) => ids.map((id) => names.get(id) ?? "a community").join(", ");
  const stay = skippedOwned.length === 1 ? "it stays" : "they stay";
  return [
    left.length > 0
      ? `You left ${pluralize(left.length, "community", "communities")}: ${named(left)}.`
      : "You didn't leave any community.",
    ...(skippedOwned.length > 0 ? [`You own ${named(skippedOwned)}, so ${stay}.`] : []),
    ...(notMember.length > 0 ? [`You weren't in ${named(notMember)} any more.`] : []),
  ];
}
