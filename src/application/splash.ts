/** How the page comes up and starts anew: the marks that measure it, the splash, and what the next start may show. */

import { letPageGo } from "./navigation/page-hold";

const RETURNING_KEY = "vantro.returning";
const READING_POSITIONS_KEY = "vantro.readingPositions";
const LAST_WORD_KEY = "vantro.lastWord";

const marked = new Set<string>();

/** Each milestone is marked once, at its first time. */
export function markStartupMilestone(name: string): void {
  if (marked.has(name)) return;
  marked.add(name);
  performance.mark?.(`vantro:${name}`);
}

/** Fades the splash out, where the document has one. */
export function dismissSplash(): void {
  markStartupMilestone("frame");
  const splash = document.getElementById("splash");
  if (!splash || splash.classList.contains("done")) return;
  splash.classList.add("done");
  setTimeout(() => splash.remove(), 260);
}

/** The boot script shows the app's frame at once to who is signed in. */
export function setReturningFlag(on: boolean): void {
  try {
    if (on) localStorage.setItem(RETURNING_KEY, "1");
    else localStorage.removeItem(RETURNING_KEY);
  } catch {
    // Only the first moment of the next start looks plainer.
  }
}

/** Whether an account was open here when the page was left. */
export function isReturning(): boolean {
  return document.documentElement.dataset.boot === "app";
}

export function clearReadingPositions(): void {
  try {
    sessionStorage.removeItem(READING_POSITIONS_KEY);
  } catch {
    // Without session storage there are none.
  }
}

/** Earlier versions kept some things of an account, such as its searches and places, where they outlived it. */
export function clearEarlierTraces(): void {
  try {
    for (const name of ["recentSearches", "communityPlaces", "lastPlace", "connectionRequests.toldUntil"]) {
      localStorage.removeItem(`vantro.${name}`);
    }
  } catch {
    // Without local storage there are none.
  }
}

/** For what the person has to know of an account whose page is about to go. */
export function leaveLastWord(text: string): void {
  try {
    sessionStorage.setItem(LAST_WORD_KEY, text);
  } catch {
    // Without session storage the next page looks as after any other end.
  }
}

/** Handed out once, to whatever the page opens with. */
export function takeLastWord(): string | undefined {
  try {
    const text = sessionStorage.getItem(LAST_WORD_KEY) ?? undefined;
    sessionStorage.removeItem(LAST_WORD_KEY);
    return text;
  } catch {
    return undefined;
  }
}

/**
 * Whatever belonged to the account before is gone with its page. The promise never ends, so that whoever waits for it
 * starts nothing else until then.
 */
export function restartPage(path = "/"): Promise<never> {
  letPageGo();
  location.replace(path);
  return new Promise(() => {});
}
