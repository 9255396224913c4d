/**
 * A list moves up while somebody points at one of its buttons, and they press a moment later: they mean what stood there
 * before. What has just come under a pointer at rest takes no press until it could be seen.
 */
import { lastDeed } from "./last-deed";
import { CONTROLS } from "./second-presses";

const SEEN_MS = 400;
/** What one's own press, key or wheel has moved is no surprise. */
const OWN_MS = 700;

let isWatched = false;
let pointer = { x: Number.NaN, y: Number.NaN };
/** The conversation around it may be left long before the next press. */
let under: WeakRef<Element> | null = null;
let changedAt = Number.NEGATIVE_INFINITY;
let deedAt = Number.NEGATIVE_INFINITY;

export function noteOwnDeed({ timeStamp }: Event): void {
  deedAt = timeStamp;
}

export function notePointer({ clientX: x, clientY: y }: MouseEvent): void {
  pointer = { x, y };
}

/** Browsers tell of it also when it was the page that has moved. */
export function noteUnderPointer(event: MouseEvent): void {
  const { target, timeStamp, clientX: x, clientY: y } = event;
  const control = target instanceof Element ? target.closest(CONTROLS) : null;
  if (control === (under?.deref() ?? null)) return;
  const isAtRest = x === pointer.x && y === pointer.y && !lastDeed.isByFinger;
  changedAt = isAtRest && timeStamp - deedAt >= OWN_MS ? timeStamp : Number.NEGATIVE_INFINITY;
  under = control && new WeakRef(control);
  notePointer(event);
}

export function hasSlidUnder({ timeStamp }: MouseEvent): boolean {
  return isWatched && timeStamp - changedAt < SEEN_MS;
}

/** They tell of it with the next frame, and a page at rest draws none by itself. */
export function watchSliding(): void {
  isWatched = true;
  new PerformanceObserver(() => requestAnimationFrame(() => {})).observe({ type: "layout-shift" });
}
