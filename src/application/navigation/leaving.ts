/** Has the person asked before they leave what exists nowhere else: with the whole page, or for another address. */
import { useEffect } from "react";

let holds = 0;

/** While it is active, whoever closes or reloads the page is asked by the browser or the desktop app. */
export function useLeaveGuard(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    holds += 1;
    followHolds();
    return () => {
      holds -= 1;
      followHolds();
    };
  }, [active]);
}

function followHolds(): void {
  if (holds > 0) window.addEventListener("beforeunload", ask);
  else window.removeEventListener("beforeunload", ask);
}

function ask(event: BeforeUnloadEvent): void {
  event.preventDefault();
}

/** Asks the person, and calls `leave` if they want to go all the same. */
type Question = (leave: () => void) => void;

/** Each with the address that it is asked at. */
const questions = new Map<Question, string>();
let isDecided = false;

/** The question comes before every change of the address, until the returned function is called. */
export function askBeforeLeaving(question: Question): () => void {
  questions.set(question, window.location.pathname);
  return () => questions.delete(question);
}

/** Whether the person has to answer before `leave` may run. */
export function isAskedFirst(leave: () => void): boolean {
  const question = [...questions.keys()].at(-1);
  if (isDecided || !question) return false;
  question(() => {
    isDecided = true;
    try {
      leave();
    } finally {
      isDecided = false;
    }
  });
  return true;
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
  const [here] = questions.values();
  const asked = window.location.pathname;
  const goThere = () => {
    window.history.replaceState({ vantro: 1 }, "", asked);
    window.dispatchEvent(new PopStateEvent("popstate"));
  };
  if (here === undefined || !isAskedFirst(goThere)) return;
  event.stopImmediatePropagation();
  window.history.pushState({ vantro: 1 }, "", here);
});
