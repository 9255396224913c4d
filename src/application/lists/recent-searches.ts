/** The searches that the search dialog offers again. They go when another account takes over. */

const RECENT_SEARCHES_KEY = "vantro.recentSearches";
const MOST_KEPT = 6;

/** Newest first. */
export function recentSearches(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(RECENT_SEARCHES_KEY) ?? "[]");
    if (!Array.isArray(stored)) return [];
    return stored.filter((search) => typeof search === "string").slice(0, MOST_KEPT);
  } catch {
    return [];
  }
}

export function rememberSearch(search: string): void {
  const others = recentSearches().filter((known) => known.toLowerCase() !== search.toLowerCase());
  try {
    localStorage.setItem(RECENT_SEARCHES_KEY, JSON.stringify([search, ...others].slice(0, MOST_KEPT)));
  } catch {
    // Where storage is refused, none are offered again.
  }
}

export function clearRecentSearches(): void {
  try {
    localStorage.removeItem(RECENT_SEARCHES_KEY);
  } catch {
    // Where storage is refused, no searches were kept.
  }
}
