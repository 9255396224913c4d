/** Leads from a search to the line of the opened page that it was for. */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { foldText } from "../../../contract/text/searching";
import { pointOut } from "../../application/ui/point-out";
import { useReducedMotion } from "../../people/look/motion";

/** Pages load their code and their content first. */
const PATIENCE_MS = 3000;
const TITLES = "h2, h3, strong, small, label";
const LINE = ".setting, label, header, h2, h3";

export interface SoughtLine {
  /** None for the page as a whole. */
  title: string | null;
}

export function useSoughtLine(page: RefObject<HTMLElement | null>, sought: SoughtLine | null): void {
  const isStill = useReducedMotion();
  const show = useEffectEvent((line: HTMLElement) => pointOut(line, isStill));
  useEffect(() => {
    const place = page.current;
    const title = sought?.title;
    if (!place || !title) return;
    const look = () => {
      const line = findLine(place, foldText(title));
      if (!line) return;
      stop();
      show(line);
    };
    const changes = new MutationObserver(look);
    const timer = setTimeout(() => stop(), PATIENCE_MS);
    const stop = () => {
      changes.disconnect();
      clearTimeout(timer);
    };
    changes.observe(place, { childList: true, subtree: true });
    look();
    return stop;
  }, [page, sought]);
}

/** Some titles go on to say how it stands: "Two-step sign-in · Off". */
function findLine(place: HTMLElement, title: string): HTMLElement | null {
  const titles = [...place.querySelectorAll<HTMLElement>(TITLES)];
  const found = titles.find(({ textContent }) => foldText(textContent).startsWith(title));
  return found?.closest<HTMLElement>(LINE) ?? found?.parentElement ?? null;
}
