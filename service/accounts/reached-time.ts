/**
 * The time that the service has surely reached, whatever its computer's clock tells after a start. A clock that was ahead
 * once proves nothing, so it takes two starts that came so far.
 */
import { HOUR_MS } from "../../contract/time/durations";
import type { Service } from "../service";

interface ReachedRecord {
  id: "time";
  /** By any start. */
  latest: number;
  /** By two of them; null before the second one. */
  twice: number | null;
}

/** What was known when the service started. */
const knownBefore = new WeakMap<Service, ReachedRecord | null>();

export function reachedTime(service: Service): number {
  const reached = service.store.table<ReachedRecord>("reached");
  const before = knownBefore.get(service) ?? reached.get("time") ?? null;
  knownBefore.set(service, before);
  const now = service.now();
  const latest = Math.max(before?.latest ?? 0, now);
  const twice = before && Math.max(before.twice ?? 0, Math.min(before.latest, now));
  const known = reached.get("time");
  if (!known || latest - known.latest > HOUR_MS || (twice ?? 0) - (known.twice ?? 0) > HOUR_MS) {
    reached.note({ id: "time", latest, twice });
  }
  return Math.max(now, before ? (before.twice ?? before.latest) : 0);
}
