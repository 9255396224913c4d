/** What people do at the providers that this machine plays: everybody the same, and something else each hour. */
import type { LinkedAccountProvider } from "../../contract/people/linked-account-providers";
import type { LinkedAccount } from "../../contract/people/people-records";
import { HOUR_MS } from "../../contract/time/durations";

type Lately = Pick<LinkedAccount, "itemsKind" | "items">;

/** By title, with what is said beside it. */
const DOINGS: Readonly<Record<LinkedAccountProvider, readonly [string, Record<string, string | null>][]>> = {
  steam: [
    ["recently-played", { "Moss Valley": "6 hours", "Paper Submarine": "90 minutes", "Night Tram": null }],
    ["recently-played", { "Night Tram": "20 minutes", "Moss Valley": "6 hours" }],
  ],
  anilist: [
    ["watching", { "The Lighthouse Cats": "Episode 7 of 12", "Kettle Spirits": "Episode 2" }],
    ["watching", { "The Lighthouse Cats": "Episode 8 of 12" }],
  ],
  lastfm: [
    ["now-playing", { "Slow Ferry": "The Tin Orchards" }],
    ["top-artists", { "The Tin Orchards": "214 plays", "Marla Quill": "180 plays", "Low Tide Choir": null }],
  ],
  trakt: [
    ["recently-watched", { "Harbour Street": "Season 2, episode 4", "A Year of Snow": "Film" }],
    ["recently-watched", { "Harbour Street": "Season 2, episode 5" }],
  ],
};

/**
 * Each address ends where the search words belong, so a title only has to be appended.
 */
const SEARCHES: Readonly<Record<LinkedAccountProvider, string>> = {
  steam: "https://store.steampowered.com/search/?term=",
  anilist: "https://anilist.co/search/anime?search=",
  lastfm: "https://www.last.fm/search?q=",
  trakt: "https://trakt.tv/search?query=",
};

/**
 * Depends on nothing but the provider and the hour, so two calls within the same hour give the
 * same items, and nothing has to be stored between them.
 */
export function latelyAt(provider: LinkedAccountProvider, now: number): Lately {
  const doings = DOINGS[provider];
  // The hours since 1970 are counted through the list and start over at its end. With two entries,
  // hour 0 shows the first, hour 1 the second and hour 2 the first again, so each new hour brings
  // a change.
  const [itemsKind, shown] = doings[Math.floor(now / HOUR_MS) % doings.length] ?? ["", {}];
  const items = Object.entries(shown).map(([title, subtitle]) => {
    // A title can hold spaces and other signs that an address can't: "Moss Valley" is appended as
    // "Moss%20Valley". A subtitle of null is passed on as it is.
    return { title, subtitle, url: SEARCHES[provider] + encodeURIComponent(title) };
  });
  return { itemsKind, items };
}
