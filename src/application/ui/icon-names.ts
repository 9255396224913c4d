/**
 * The name of an icon, which shows where one points, has been read by who presses the icon or types: it would lie over
 * what they work on. It shows again the next time somebody points there.
 */
export function hideReadIconNames(): void {
  const hide = () => {
    const pointed = document.querySelector<HTMLElement>(".icon-button:hover:not([data-read])");
    if (!pointed) return;
    pointed.dataset.read = "";
    pointed.addEventListener("pointerleave", () => delete pointed.dataset.read, { once: true });
  };
  for (const name of ["pointerdown", "keydown"]) document.addEventListener(name, hide, { capture: true });
}
