/** Where the keys can go. */
export const FOCUSABLE_SELECTOR =
  'button:not(:disabled), [href], input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex]:not([tabindex="-1"])';

function isStop(element: HTMLElement): boolean {
  return element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest("[inert]");
}

export function stopsIn(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(isStop);
}

/** Beyond them is nothing that belongs to what stands inside. */
const AREAS =
  '[role="menu"], [role="dialog"], [role="main"], [role="complementary"], .page-frame, aside, main, nav';

export function areaOf({ startContainer }: Range): Element | undefined {
  const around = startContainer instanceof Element ? startContainer : startContainer.parentElement;
  return around?.closest(AREAS) ?? undefined;
}

/** What follows from this place, once its control has gone: what stands there now, or else the nearest neighbour. */
export function stopsBeside(place: Range): HTMLElement[] {
  let { startContainer: around, startOffset: at } = place;
  const area = areaOf(place);
  while (area?.contains(around)) {
    const parts = [...around.childNodes];
    for (const part of [...parts.slice(at), ...parts.slice(0, at).toReversed()]) {
      if (!(part instanceof HTMLElement)) continue;
      const stops = part.matches(FOCUSABLE_SELECTOR) && isStop(part) ? [part] : stopsIn(part);
      if (stops.length > 0) return stops;
    }
    if (!around.parentNode) break;
    at = [...around.parentNode.childNodes].indexOf(around as ChildNode) + 1;
    around = around.parentNode;
  }
  return [];
}

/** Whether keys typed at this element are text for a field. */
export function isEditableTarget(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest('input, textarea, select, [contenteditable]:not([contenteditable="false"])') !== null
  );
}

const NO_TEXT = ["checkbox", "radio", "range", "button", "submit", "reset", "file", "color"];

/** Whether it does something with letters: the list of an opened choice has the focus at its options. */
export function takesText(element: Element): boolean {
  if (element instanceof HTMLInputElement) return !NO_TEXT.includes(element.type);
  return element.matches("option, iframe") || isEditableTarget(element);
}

export function isInText(): boolean {
  return document.activeElement !== null && takesText(document.activeElement);
}
