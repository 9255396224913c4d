/** Where the keys can go. */
export const FOCUSABLE_SELECTOR =
  'button:not(:disabled), [href], input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex]:not([tabindex="-1"])';

/** Also what only a mouse or the app leads to. */
export const TAKES_FOCUS = `${FOCUSABLE_SELECTOR}, [tabindex]`;

function isStop(element: HTMLElement): boolean {
  return element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest("[inert]");
}

export function stopsIn(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(isStop);
}

/** Beyond them is nothing that belongs to what stands inside. */
const AREAS =
  '[role="menu"], [role="dialog"], [role="main"], [role="complementary"], .page-frame, aside, main, nav';

export function areaAround(element: Element | null): Element | undefined {
  return element?.closest(AREAS) ?? undefined;
}

/** What a control stands in, or stood in. */
export function elementAt({ startContainer }: Range): Element | null {
  return startContainer instanceof Element ? startContainer : startContainer.parentElement;
}

/** Before a control stands the other way of the two, or the field that it belongs to. Of the first one, it follows. */
export function siblingStop(control: HTMLElement): HTMLElement | undefined {
  const siblings = [...(control.parentElement?.children ?? [])];
  const at = siblings.indexOf(control);
  const nearest = [...siblings.slice(0, at).toReversed(), ...siblings.slice(at + 1)];
  return nearest.find(
    (sibling): sibling is HTMLElement =>
      sibling instanceof HTMLElement && sibling.matches(FOCUSABLE_SELECTOR) && isStop(sibling),
  );
}

/** What follows from this place, once its control has gone: what stands there now, or else the nearest neighbour. */
export function stopsBeside(place: Range): HTMLElement[] {
  let { startContainer: around, startOffset: at } = place;
  const area = areaAround(elementAt(place));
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
export function takesText(element: EventTarget | null): boolean {
  if (!(element instanceof Element)) return false;
  if (element instanceof HTMLInputElement) return !NO_TEXT.includes(element.type);
  return element.matches("option, iframe") || isEditableTarget(element);
}

export function isInText(): boolean {
  return takesText(document.activeElement);
}
