/** Moves through a list of links and buttons by keyboard, keeps the current one in sight, and tells where more is. */
import { type RefObject, useEffect } from "react";

const MARGIN = 28;
const TOLERANCE = 2;

export function useListKeyboardNav(list: RefObject<HTMLElement | null>, currentKey: string): void {
  useEffect(() => {
    const element = list.current;
    if (!element) return;
    const life = new AbortController();
    const { signal } = life;
    const shade = () => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      element.classList.toggle("can-scroll-start", scrollTop > TOLERANCE);
      element.classList.toggle("can-scroll-end", scrollHeight - clientHeight - scrollTop > TOLERANCE);
    };
    const resized = new ResizeObserver(shade);
    for (const part of [element, ...element.children]) resized.observe(part);
    element.addEventListener("scroll", shade, { signal, passive: true });
    element.addEventListener("keydown", (event) => moveFocus(element, event), { signal });
    return () => {
      resized.disconnect();
      life.abort();
    };
  }, [list]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells that another item has become the current one
  useEffect(() => {
    const element = list.current;
    const current = element?.querySelector<HTMLElement>('[aria-current="true"], [aria-current="page"]');
    if (element && current) keepInSight(element, current);
  }, [list, currentKey]);
}

function moveFocus(list: HTMLElement, event: KeyboardEvent): void {
  const items = [...list.querySelectorAll<HTMLElement>("a[href], button:not(:disabled)")].filter(
    (item) => item.offsetParent !== null,
  );
  const from = items.indexOf(event.target as HTMLElement);
  if (from < 0 || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const places: Record<string, number> = {
    ArrowUp: Math.max(0, from - 1),
    ArrowDown: Math.min(items.length - 1, from + 1),
    Home: 0,
    End: items.length - 1,
  };
  const next = items[places[event.key] ?? -1];
  if (!next) return;
  event.preventDefault();
  next.focus({ preventScroll: true });
  keepInSight(list, next);
}

function keepInSight(list: HTMLElement, item: HTMLElement): void {
  const outer = list.getBoundingClientRect();
  const inner = item.getBoundingClientRect();
  if (inner.top < outer.top + MARGIN) list.scrollTop -= outer.top + MARGIN - inner.top;
  else if (inner.bottom > outer.bottom - MARGIN) list.scrollTop += inner.bottom - (outer.bottom - MARGIN);
}
