/**
 * The rules of a channel that leaves its category. What that had closed stays closed: nobody comes in just because a
 * channel was moved, or because its category is gone.
 */
import { memberOfSubject } from "../../contract/communities/rule-subjects";
import type { Capability } from "./capabilities";
import type { Overwrite } from "./records";

/** Whom one capability is given or taken. */
type Rules = ReadonlyMap<string, boolean>;

/** With what the old and the new category hand on to the channel; nothing where there is none. */
export function rulesAfterMove(
  own: readonly Overwrite[],
  before: readonly Overwrite[],
  after: readonly Overwrite[],
): Overwrite[] {
  const all = [...own, ...before];
  const keys = new Set(all.flatMap(({ allow, deny }) => [...allow, ...deny]));
  const result = new Map(all.map(({ subject }) => [subject, { subject, allow: [], deny: [] } as Overwrite]));
  for (const key of keys) {
    const inherited = rulesOn(key, after);
    const closed = rulesOn(key, before);
    // A place that is closed itself decides who comes in there.
    const isKept = [...closed.values()].includes(false) && inherited.get("everyone") !== false;
    const rules = isKept ? merged(closed, rulesOn(key, own)) : rulesOn(key, own);
    // So that a channel that comes back follows its category again.
    if (isSame(rules, inherited)) continue;
    for (const [subject, isAllowed] of rules) result.get(subject)?.[isAllowed ? "allow" : "deny"].push(key);
  }
  const left = [...result.values()].filter(({ allow, deny }) => allow.length + deny.length > 0);
  return left.map((rule) => ({ ...rule, ...keptIn(rule, all) }));
}

/** What somebody had only kept for themselves doesn't become theirs by a move. */
function keptIn({ subject, allow }: Overwrite, sources: readonly Overwrite[]): Pick<Overwrite, "kept"> {
  const sourceOf = (key: Capability) =>
    sources.find((source) => source.subject === subject && source.allow.includes(key));
  const kept = allow.filter((key) => sourceOf(key)?.kept?.includes(key));
  return kept.length > 0 ? { kept } : {};
}

function rulesOn(key: Capability, overwrites: readonly Overwrite[]): Rules {
  const named = overwrites.filter(({ allow, deny }) => allow.includes(key) || deny.includes(key));
  return new Map(named.map(({ subject, deny }) => [subject, !deny.includes(key)]));
}

/** The channel's own rules had the last word over those of its category, and keep it. */
function merged(category: Rules, own: Rules): Rules {
  const isOverruled = (subject: string, isAllowed: boolean) =>
    isAllowed
      ? [...own].some(([other, allowed]) => !allowed && exactness(other) < exactness(subject))
      : own.get("everyone") === true;
  const kept = [...category].filter(([subject, isAllowed]) => !isOverruled(subject, isAllowed));
  return new Map([...kept, ...own]);
}

function exactness(subject: string): number {
  if (subject === "everyone") return 0;
  return memberOfSubject(subject) === null ? 1 : 2;
}

function isSame(one: Rules, other: Rules): boolean {
  return (
    one.size === other.size && [...one].every(([subject, isAllowed]) => other.get(subject) === isAllowed)
  );
}
