/** What the service answers for a list: all of it, page by page, or what is found for the words of a search field. */
import { type DependencyList, useCallback, useRef, useState } from "react";
import { errorMessageOr } from "../../readable-error";
import type { AsyncData } from "../data/async-data";
import { useOnlineData, useWhenOnline } from "../data/online-data";
import { useSettled } from "../use-settled";

/** Loads as `useOnlineData` does. But when the answer for something else fails, what was there before is no answer to it. */
export function useListData<T>(loader: () => Promise<T>, dependencies: DependencyList): AsyncData<T> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the loader depends on
  const load = useCallback(loader, dependencies);
  const loaded = useOnlineData(async () => ({ load, answer: await load() }), [load]);
  const isOther = loaded.data?.load !== load;
  const hasFailed = loaded.error !== null;
  return {
    ...loaded,
    data: isOther && hasFailed ? null : (loaded.data?.answer ?? null),
    loading: loaded.loading || (isOther && !hasFailed),
  };
}

export interface ListPage<Item, Cursor> {
  items: readonly Item[];
  /** Where the next page begins; null after the last. */
  next: Cursor | null;
}

export interface MoreRows {
  loading: boolean;
  error: string | null;
  load: () => void;
}

export interface PagedData<Item> extends AsyncData<readonly Item[]> {
  /** Null when all are there. */
  more: MoreRows | null;
}

interface LaterPages<Item, Cursor> extends ListPage<Item, Cursor> {
  /** The page that they follow. */
  first: ListPage<Item, Cursor>;
  loading: boolean;
  error: string | null;
}

/** With other dependencies the list begins anew, and a late answer for the old one is dropped. */
export function usePagedData<Item, Cursor>(
  loader: (from: Cursor | null) => Promise<ListPage<Item, Cursor>>,
  dependencies: DependencyList,
): PagedData<Item> {
  const { data: first, ...start } = useListData(() => loader(null), dependencies);
  const [later, setLater] = useState<LaterPages<Item, Cursor> | null>(null);
  const running = useRef<object | null>(null);
  const known =
    later && later.first === first ? later : first && { ...first, first, loading: false, error: null };

  const loadNext = async () => {
    if (!known || known.next === null || start.loading || running.current === known.first) return;
    const change = (changes: Partial<LaterPages<Item, Cursor>>) =>
      setLater((now) => (now?.first === known.first ? { ...now, ...changes } : now));
    running.current = known.first;
    setLater({ ...known, loading: true, error: null });
    try {
      const { items, next } = await loader(known.next);
      change({ items: [...known.items, ...items], next, loading: false });
    } catch (error) {
      change({ loading: false, error: errorMessageOr(error, "Couldn't load this. Try again.") });
    } finally {
      if (running.current === known.first) running.current = null;
    }
  };
  useWhenOnline(() => {
    if (known?.error) void loadNext();
  });
  if (!known) return { ...start, data: null, more: null };
  const { items, next, loading, error } = known;
  // What still stands there while the list begins anew has no next page any more.
  const more = next === null || start.loading ? null : { loading, error, load: () => void loadNext() };
  return { ...start, data: items, more };
}

export interface SearchState {
  typed: string;
  setTyped: (text: string) => void;
  /** What was found answers what stands in the field now. */
  isCurrent: boolean;
}

export type Search<Item> = AsyncData<readonly Item[]> & SearchState;

/** The service is asked once the writer pauses. What was found for the words before stays until the answer comes. */
export function useSearch<Item>(
  find: (words: string) => Promise<readonly Item[]>,
  dependencies: DependencyList,
): Search<Item> {
  const [typed, setTyped] = useState("");
  const words = typed.trim();
  const settled = useSettled(words);
  const found = useListData(() => find(settled), [...dependencies, settled]);
  return { ...found, typed, setTyped, isCurrent: settled === words && !found.loading };
}

/** What has moved in the list meanwhile may come again on a later page. */
export function onceEach<Item extends { id: string }>(items: readonly Item[]): Item[] {
  return [...new Map(items.map((item) => [item.id, item])).values()];
}
