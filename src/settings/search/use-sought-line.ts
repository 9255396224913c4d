/** Leads from a search to the line of the opened page that it was for. */
import { type RefObject, useEffect } from "react";
import { normalizeSearchText, searchWords } from "./settings-search";

/** Pages load their code and their content first. */
const PATIENCE_MS = 3000;
const GLOW_MS = 1600;
const TEXTS = "h2, h3, strong, small, label, p";
const LINE = ".setting, label, header, h2, h3";

export interface SoughtLine {
  query: string;
}

export function useSoughtLine(page: RefObject<HTMLElement | null>, sought: SoughtLine | null): void {
  useEffect(() => {
    const place = page.current;
    const words = searchWords(sought?.query ?? "");
    if (!place || words.length === 0) return;
    const look = () => {
      const line = findLine(place, words);
      if (!line) return;
      stop();
      line.scrollIntoView({ block: "center" });
      line.animate({ backgroundColor: ["var(--accent-soft)", "transparent"] }, GLOW_MS);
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

function findLine(place: HTMLElement, words: readonly string[]): HTMLElement | null {
  for (const text of place.querySelectorAll<HTMLElement>(TEXTS)) {
    const said = normalizeSearchText(text.textContent);
    const line = words.every((word) => said.includes(word)) && text.closest<HTMLElement>(LINE);
    if (line) return line;
  }
  return null;
}
