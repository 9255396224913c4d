/**
 * The second press of a double click is for what the first one has pressed, and not for what has come there since: it would
 * close a dialog as it opens, record in place of sending, or let the next person in as well. Whoever presses a control more
 * slowly, or once more, means that one.
 */
const CONTROLS = "a, button, input, label, select, summary, textarea";
const DOUBLE_MS = 400;

let pressed: Element | null = null;
let pressedAt = 0;
let isStray = false;

for (const name of ["mousedown", "click", "dblclick"] as const) {
  const hear = (event: MouseEvent) => {
    const { detail, target, timeStamp } = event;
    if (name === "mousedown") {
      const control = target instanceof Element ? target.closest(CONTROLS) : null;
      const isDouble = control ? detail === 2 && timeStamp - pressedAt < DOUBLE_MS : detail > 1;
      isStray = isDouble && control !== pressed;
      if (!isStray) [pressed, pressedAt] = [control, timeStamp];
    }
    if (!isStray || detail < 2) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener(name, hear, { capture: true });
}
