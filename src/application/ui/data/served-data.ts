import type { Engine } from "../../engine/engine";
import { useEngine } from "../../state/engine-context";
import type { ServiceCache } from "../../state/service-cache";
import { useServed } from "../../state/use-served";
import type { AsyncData } from "./async-data";

/** What the service keeps, for a part of a page that shows it as soon as it has come. */
export function useServedData<Value>(
  cacheOf: (engine: Engine) => ServiceCache<Value>,
  key: string,
): AsyncData<Value> {
  const cache = cacheOf(useEngine());
  const { value, error } = useServed(cacheOf, key);
  const reload = () => void cache.refresh(key);
  return { data: value, error, loading: value === null && error === null, reload };
}
