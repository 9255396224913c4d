/**
 * Which lists somebody points at with a hand in motion. When their rows move, it is the neighbour that gets the press. Of a
 * hand at rest, `keys/presses.ts` takes care.
 */
import { takesText } from "../keys/focus-stops";
import { lastDeed } from "../keys/last-deed";

/** On a list, and on whatever holds several of which one pushes the next down. */
const PLACE = "[data-still]";
const ROW = "[data-row]";
/** By then the hand has left the mouse, and the list goes on. */
const AT_REST_MS = 30_000;
/** What somebody has pressed is answered by then. */
const ANSWERED_MS = 10_000;

let place: Element | null = null;
let resting: ReturnType<typeof setTimeout> | undefined;
const followers = new Set<() => void>();

export function followPointing(follow: () => void): () => void {
  followers.add(follow);
  return () => followers.delete(follow);
}

/** By what the list has in `data-still`. */
export function isPointedAt(id: string): boolean {
  return place !== null && (place.matches(placeOf(id)) || place.querySelector(placeOf(id)) !== null);
}

const placeOf = (id: string) => `[data-still="${id}"]`;

function pointAt(next: Element | null): void {
  clearTimeout(resting);
  if (next) resting = setTimeout(() => pointAt(null), AT_REST_MS);
  if (next === place) return;
  place = next;
  for (const follow of followers) follow();
}

/** Beside the rows, nothing can be pressed by mistake. */
function placeAround(target: EventTarget | null): Element | null {
  const row = target instanceof Element ? target.closest(ROW) : null;
  let around = row?.closest(PLACE) ?? null;
  for (let next = around; next; next = next.parentElement?.closest(PLACE) ?? null) around = next;
  return around;
}

const isOutside = (target: EventTarget | null) => !(target instanceof Node && place?.contains(target));

const early = { capture: true, passive: true };
window.addEventListener(
  "mousemove",
  ({ target }) => {
    if (!lastDeed.isByFinger) pointAt(isOutside(target) ? placeAround(target) : place);
  },
  early,
);
// Also when something has opened over the list, or the pointer has left the window.
window.addEventListener("mouseover", ({ target }) => isOutside(target) && pointAt(null), early);
window.addEventListener("mouseout", ({ relatedTarget }) => relatedTarget === null && pointAt(null), early);
// Whoever types elsewhere doesn't point.
window.addEventListener("keydown", ({ target }) => isOutside(target) && pointAt(null), early);

/** When something was last pressed for a row: in it, or in what it has opened. */
const pressedAt = new Map<string, number>();
let pressedRow: string | null = null;

for (const name of ["click", "contextmenu"] as const) {
  window.addEventListener(
    name,
    ({ target, timeStamp }) => {
      if (!(target instanceof Element)) return;
      const row = target.closest<HTMLElement>(ROW);
      if (row) pressedRow = takesText(target) ? null : (row.dataset.row ?? null);
      // Such as "Mark all read": what follows is meant for the whole list.
      else pointAt(null);
      for (const [key, at] of pressedAt) if (timeStamp - at > ANSWERED_MS) pressedAt.delete(key);
      if (pressedRow !== null) pressedAt.set(pressedRow, timeStamp);
    },
    early,
  );
}

/** Whether it is their own doing when this row comes or goes now. */
export function isOwnChange(key: string): boolean {
  return performance.now() - (pressedAt.get(key) ?? Number.NEGATIVE_INFINITY) < ANSWERED_MS;
}
