/** The searches that the search dialog offers again. */
import * as v from "valibot";
import type { Engine, EngineArea } from "../engine/engine";
import { ownValue } from "../engine/own-value";
import type { LocalStore } from "../storage/local-store";

const MOST_KEPT = 6;

const searches = ownValue("recentSearches", v.array(v.string()), []);

export const RECENT_SEARCHES: EngineArea = { open: searches.open };

/** Newest first. */
export const recentSearches = (engine: Engine): readonly string[] => searches.get(engine);

export function rememberSearch(engine: Engine, search: string): void {
  // Compared without case: searching "Plan" after "plan" keeps one entry, in the newer spelling
  // and at the front.
  const others = searches.get(engine).filter((known) => known.toLowerCase() !== search.toLowerCase());
  // Cut after the new search is put in front, so with six kept a seventh pushes out the oldest.
  searches.set(engine, [search, ...others].slice(0, MOST_KEPT));
}

/** They go when another account takes over. */
export async function clearRecentSearches(store: Pick<LocalStore, "deleteValue">): Promise<void> {
  // The same key as `searches` is declared with; the two have to change together.
  await store.deleteValue("recentSearches");
}
