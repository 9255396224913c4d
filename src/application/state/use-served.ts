/*
 * Binds a component to one key of an engine's service cache through React's external store hook.
 */
import { useCallback, useSyncExternalStore } from "react";
import type { Engine } from "../engine/engine";
import { useEngine } from "./engine-context";
import { NOTHING_SERVED, type Served, type ServiceCache } from "./service-cache";

/** Keeps it current while the component is shown. Null asks for nothing. */
export function useServed<Value>(
  cacheOf: (engine: Engine) => ServiceCache<Value>,
  key: string | null,
): Served<Value> {
  const cache = cacheOf(useEngine());
  // React subscribes anew whenever this function changes, so it stays the same until the cache or
  // key does.
  const follow = useCallback(
    (listener: () => void) => (key === null ? () => {} : cache.follow(key, listener)),
    [cache, key],
  );
  return useSyncExternalStore(follow, () => (key === null ? NOTHING_SERVED : cache.get(key)));
}
