import { useSharedText } from "./one-language";

/** Beside English words in a dialog that isn't translated, it is English too. */
export function MemberCount({ of: count }: { of: number }) {
  const text = useSharedText();
  return text(count === 1 ? "members_one" : "members_n", { n: count });
}
