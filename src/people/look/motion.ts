/** When looks may move: never for who asked for less motion or has a slow computer, and only where somebody sees it. */
import { useSyncExternalStore } from "react";
import { isEconomical, subscribePerformance } from "../../application/preferences/performance";
import { getPreferences, subscribePreferences } from "../../application/preferences/prefs";

const system = typeof matchMedia === "function" ? matchMedia("(prefers-reduced-motion: reduce)") : null;

function subscribeMotion(listener: () => void): () => void {
  system?.addEventListener("change", listener);
  const stops = [subscribePreferences(listener), subscribePerformance(listener)];
  return () => {
    system?.removeEventListener("change", listener);
    for (const stop of stops) stop();
  };
}

function isMotionReduced(): boolean {
  const { reducedMotion } = getPreferences();
  return isEconomical() || reducedMotion === "on" || (reducedMotion === "system" && system?.matches === true);
}

export function useReducedMotion(): boolean {
  return useSyncExternalStore(subscribeMotion, isMotionReduced);
}

const watched = new Map<Element, (isSeen: boolean) => void>();
let observer: IntersectionObserver | undefined;

/** One observer for all: a list of hundreds costs as much as what is on screen of it. */
export function watchSeen(element: Element, onChange: (isSeen: boolean) => void): () => void {
  observer ??= new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) watched.get(target)?.(isIntersecting);
  });
  watched.set(element, onChange);
  observer.observe(element);
  return () => {
    watched.delete(element);
    observer?.unobserve(element);
  };
}

const FRAME_MS = 66;

const moving = new Map<Element, (now: number) => void>();
let clock: ReturnType<typeof setInterval> | undefined;

/**
 * Draws an element anew some fifteen times a second while it is on screen. All that move share one clock, which stands
 * still when nothing does: the browser's own animations would ask for a frame each, four times as often.
 */
export function moveWhileSeen(element: Element, draw: (now: number) => void): () => void {
  const stop = () => {
    moving.delete(element);
    if (moving.size > 0) return;
    clearInterval(clock);
    clock = undefined;
  };
  const unwatch = watchSeen(element, (isSeen) => {
    if (!isSeen) return stop();
    moving.set(element, draw);
    clock ??= setInterval(tick, FRAME_MS);
  });
  return () => {
    unwatch();
    stop();
  };
}

function tick(): void {
  if (document.hidden) return;
  const now = performance.now();
  for (const draw of moving.values()) draw(now);
}
