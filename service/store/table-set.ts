import type { Store } from "./store";

/**
 * Tables with the ways in which they are read. They are put together once: doing it again each time would cost more than
 * most looks into them.
 */
export function tableSet<T>(open: (store: Store) => T): (service: { readonly store: Store }) => T {
  const opened = new WeakMap<Store, T>();
  return ({ store }) => {
    const known = opened.get(store) ?? open(store);
    opened.set(store, known);
    return known;
  };
}
