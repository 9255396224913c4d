/** How far each list was scrolled, also after the page has been loaded anew. */
import * as v from "valibot";

const KEY = "vantro.sideScroll";
const Stored = v.pipe(v.string(), v.parseJson(), v.array(v.tuple([v.string(), v.number()])));

const positions = new Map(readStored());

window.addEventListener("pagehide", () => {
  try {
    sessionStorage.setItem(KEY, JSON.stringify([...positions]));
  } catch {
    // The lists begin at their top next time.
  }
});

function readStored(): [string, number][] {
  try {
    return v.parse(Stored, sessionStorage.getItem(KEY));
  } catch {
    return [];
  }
}

export function scrollPositionOf(place: string): number {
  return positions.get(place) ?? 0;
}

export function keepScrollPosition(place: string, position: number): void {
  positions.set(place, position);
}
