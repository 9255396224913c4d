/** Where the keys can go. */
import { isChord } from "../../preferences/shortcuts";

export const FOCUSABLE_SELECTOR =
  'button:not(:disabled), summary, [href], input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex]:not([tabindex="-1"])';

function isStop(element: HTMLElement): boolean {
  return element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest("[inert]");
}

export function stopsIn(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(isStop);
}

/** Beyond them is nothing that belongs to what stands inside. */
const AREAS =
  '[role="menu"], [role="dialog"], [role="main"], [role="complementary"], .page-frame, aside, main, nav';

export function areaAround(element: Element | null): HTMLElement | undefined {
  return element?.closest<HTMLElement>(AREAS) ?? undefined;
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

/** Also "v" with the key that makes it paste. */
export function isWriting(event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey !== metaKey && !altKey && code === "KeyV") return true;
  return !isChord(event) && ([...key].length === 1 || key === "Dead" || key === "Process");
}
