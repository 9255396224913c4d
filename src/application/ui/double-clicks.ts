/**
 * Many people click twice. The second click is meant for what they saw when they began, not for what the first one has
 * put in its place: a dialog would close as it opens, a call end as it begins, and the next person be let in as well.
 */
const CONTROLS = "a, button, input, label, select, summary, textarea";

export function keepDoubleClicksInPlace(): void {
  let pressed: Element | null = null;
  let isMisplaced = false;
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener(
    "mousedown",
    (event) => {
      const control = event.target instanceof Element ? event.target.closest(CONTROLS) : null;
      isMisplaced = event.detail > 1 && control !== pressed;
      if (isMisplaced) drop(event);
      else pressed = control;
    },
    true,
  );
  window.addEventListener("click", (event) => isMisplaced && event.detail > 1 && drop(event), true);
  window.addEventListener("dblclick", (event) => isMisplaced && drop(event), true);
  // The conversation around it may be left long before the next key.
  let begun: WeakRef<Element> | null = null;
  window.addEventListener(
    "keydown",
    (event) => {
      const { activeElement } = document;
      // A key that is held down presses what the focus has gone on to.
      if (event.repeat && event.key === "Enter" && activeElement !== begun?.deref()) drop(event);
      else if (!event.repeat) begun = activeElement && new WeakRef(activeElement);
    },
    true,
  );
}
