/**
 * Keeps the objects of records that have come again unchanged. Screens tell by its identity whether a record is new, so
 * a refresh that brings nothing new then draws nothing.
 */
export function keepUnchanged<Value>(known: unknown, next: Value): Value {
  return keep(known, next) as Value;
}

function keep(known: unknown, next: unknown): unknown {
  if (Object.is(known, next) || !isContainer(known) || !isContainer(next)) return next;
  if (next instanceof Map) return known instanceof Map ? keepMap(known, next) : next;
  if (Array.isArray(known) !== Array.isArray(next)) return next;
  const names = Object.keys(next);
  let isSame = names.length === Object.keys(known).length;
  let kept = next;
  for (const name of names) {
    const value = next[name];
    // Of thousands, most are the very same: nothing else needs to be asked of them.
    if (value !== undefined && known[name] === value) continue;
    const isKnown = Object.hasOwn(known, name);
    const before = isKnown ? known[name] : undefined;
    const own = keep(before, value);
    if (own !== before || !isKnown) isSame = false;
    if (own === value) continue;
    // A copy has all names already. Without them, "__proto__" would be no name like the others.
    if (kept === next) kept = (Array.isArray(next) ? [...next] : { ...next }) as Record<string, unknown>;
    kept[name] = own;
  }
  return isSame ? known : kept;
}

function keepMap(known: ReadonlyMap<unknown, unknown>, next: ReadonlyMap<unknown, unknown>): unknown {
  const kept = new Map([...next].map(([key, value]) => [key, keep(known.get(key), value)]));
  const isSame =
    kept.size === known.size &&
    [...kept].every(([key, value]) => known.has(key) && Object.is(known.get(key), value));
  return isSame ? known : kept;
}

function isContainer(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
