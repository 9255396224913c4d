/**
 * The second press of a double click is for what the first one has pressed, and not for what has come there since: it would
 * close a dialog as it opens, record in place of sending, or let the next person in as well.
 */
const CONTROLS = "a, button, input, label, select, summary, textarea";

let pressed: Element | null = null;

for (const name of ["mousedown", "click", "dblclick"] as const) {
  const hear = (event: MouseEvent) => {
    const control = event.target instanceof Element ? event.target.closest(CONTROLS) : null;
    if (name === "mousedown" && event.detail < 2) pressed = control;
    if (event.detail < 2 || control === pressed) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener(name, hear, { capture: true });
}
