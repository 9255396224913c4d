/**
 * What saves is disabled until it has, and a disabled control loses the focus: the next key would find nothing, and Tab
 * begin anew. The control gets it back, unless something else has taken it meanwhile.
 */
export function returnFocusAfterWork(): void {
  let held: Element | null = null;
  document.addEventListener("focusin", ({ target }) => {
    held = target instanceof Element ? target : null;
  });
  document.addEventListener("focusout", () => {
    if (!held?.matches(":disabled")) held = null;
  });
  const observer = new MutationObserver(() => {
    const isFree = document.activeElement === document.body;
    if (isFree && held instanceof HTMLElement && !held.matches(":disabled"))
      held.focus({ preventScroll: true });
  });
  observer.observe(document, { attributeFilter: ["disabled"], subtree: true });
}
