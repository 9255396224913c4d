/** Has the person asked before they leave what exists nowhere else for another address. */

/** Asks the person, and calls `leave` if they want to go all the same, or else `stay`. */
export type LeaveQuestion = (leave: () => void, stay?: () => void) => void;

/** Much outlives a change of the address, but not the page. */
type IsNeeded = (isPageLeft: boolean) => boolean;

interface Asking {
  question: LeaveQuestion;
  isNeeded: IsNeeded;
  /** The address that it is asked at. */
  address: string;
}

const askings = new Set<Asking>();
let isDecided = false;
let isLedOn = false;

/** The question comes before every change of the address for which it is needed, until the returned function is called. */
export function askBeforeLeaving(question: LeaveQuestion, isNeeded: IsNeeded = () => true): () => void {
  const asking = { question, isNeeded, address: window.location.pathname };
  askings.add(asking);
  return () => askings.delete(asking);
}

function neededNow(isPageLeft = false): Asking | undefined {
  return isDecided || isLedOn ? undefined : [...askings].findLast(({ isNeeded }) => isNeeded(isPageLeft));
}

/** Whether the person has to answer before `leave` may run. */
export function isAskedFirst(leave: () => void, isPageLeft = false, stay?: () => void): boolean {
  const needed = neededNow(isPageLeft);
  const leaveNow = () => {
    isDecided = true;
    try {
      leave();
    } finally {
      isDecided = false;
    }
  };
  needed?.question(leaveNow, stay);
  return needed !== undefined;
}

/** Whether they have left, as soon as that is decided. */
export function hasLeft(leave: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const leaveNow = () => {
      leave();
      resolve(true);
    };
    if (!isAskedFirst(leaveNow, false, () => resolve(false))) leaveNow();
  });
}

/**
 * For moves that the app makes by itself, such as out of a place that is gone, or on into a community's channel. Whoever is
 * writing then isn't asked, for there is no way back, and goes on writing.
 */
export function leadOn(move: () => void): void {
  const before = isLedOn;
  isLedOn = true;
  try {
    move();
  } finally {
    isLedOn = before;
  }
  for (const asking of askings) asking.address = window.location.pathname;
}

/** Whether this change of the address was the app's own. */
export function wasLedOn(): boolean {
  return isLedOn;
}

/** The same way out, with the question before it. */
export function afterAsking(leave: () => void): () => void {
  return () => {
    if (!isAskedFirst(leave)) leave();
  };
}

/**
 * The browser's own buttons have changed the address already when the page hears of it. Chromium calls the window's
 * listeners in the order in which they came, so this one has to be there before anybody else's.
 */
window.addEventListener("popstate", (event) => {
  const here = neededNow()?.address;
  const asked = window.location.pathname;
  const goThere = () => {
    window.history.replaceState({ vantro: 1 }, "", asked);
    window.dispatchEvent(new PopStateEvent("popstate"));
  };
  if (here === undefined || !isAskedFirst(goThere)) return;
  event.stopImmediatePropagation();
  window.history.pushState({ vantro: 1 }, "", here);
});
