/** The searches that the search dialog offers again. They go when another account takes over. */

const RECENT_SEARCHES_KEY = "vantro.recentSearches";

export function clearRecentSearches(): void {
  try {
    localStorage.removeItem(RECENT_SEARCHES_KEY);
  } catch {
    // Where storage is refused, no searches were kept.
  }
}
