/** How much JSON from outside may hold. */
const MOST_VALUES = 100_000;
const MOST_ENTRIES = 10_000;
const DEEPEST_LEVEL = 64;

/**
 * Whether parsed JSON is small enough to work through. It goes level by level, so that no depth of nesting can
 * exhaust the call stack. A value that holds one object twice is refused too. What comes fresh from
 * `JSON.parse` can't do that, and `isFresh` spares it the costly half of the check.
 */
export function isJsonWithinLimits(root: unknown, isFresh = false, scale = 1): boolean {
  const met = isFresh ? null : new Set<object>();
  let values = 1;
  let containers = isContainer(root) ? [root] : [];
  for (let level = 0; containers.length > 0; level++) {
    const inner: Container[] = [];
    for (const container of containers) {
      if (met?.has(container)) return false;
      met?.add(container);
      const entries = collectContainers(container, inner);
      values += entries;
      if (entries > MOST_ENTRIES * scale || values > MOST_VALUES * scale) return false;
      if (entries > 0 && level === DEEPEST_LEVEL) return false;
    }
    containers = inner;
  }
  return true;
}

type Container = unknown[] | Record<string, unknown>;

function isContainer(value: unknown): value is Container {
  return typeof value === "object" && value !== null;
}

/** Adds what the container holds of its kind, and counts all that it holds, without a list of its members. */
function collectContainers(container: Container, into: Container[]): number {
  if (Array.isArray(container)) {
    for (const item of container) if (isContainer(item)) into.push(item);
    return container.length;
  }
  let members = 0;
  for (const name in container) {
    members++;
    const member = container[name];
    if (isContainer(member)) into.push(member);
  }
  return members;
}
