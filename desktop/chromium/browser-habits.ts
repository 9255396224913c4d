/** Keeps from an app's window what only a browser does: new tabs, page menus, shortcuts for reloading and the like. */

/** With Ctrl these edit text or zoom, the second ones also with Shift; every other such key is a browser's. */
const CTRL_KEYS = "a b c i u x y backspace delete insert".split(" ");
const CTRL_SHIFT_KEYS = "v z + - = 0 home end arrowleft arrowright arrowup arrowdown".split(" ");
const OWN_WINDOW = new Set(["", "_self", "_parent", "_top"]);

/** `openElsewhere` gets the address of what would open a window, a tab or another program, or leave the page blank. */
export function breakBrowserHabits(openElsewhere: (url: string) => void): void {
  const follow = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (event.defaultPrevented || !link?.href || link.hasAttribute("download") || event.button === 2) return;
    const elsewhere = event.button === 1 || event.ctrlKey || event.shiftKey || !OWN_WINDOW.has(link.target);
    if (!elsewhere) return;
    event.preventDefault();
    openElsewhere(link.href);
  };
  // On the window, after the page's own listeners: what they have taken care of is left alone.
  window.addEventListener("click", follow);
  window.addEventListener("auxclick", follow);

  // Such documents need no request that the host could refuse.
  window.navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (/^https?:/.test(url) || event.downloadRequest !== null) return;
    event.preventDefault();
    openElsewhere(url);
  });

  window.addEventListener("keydown", (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });

  // Text fields keep the menu for its spelling suggestions and the clipboard.
  window.addEventListener("contextmenu", (event) => {
    const [target] = event.composedPath();
    const editable =
      target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
    if (!editable) event.preventDefault();
  });

  // A file that is dropped where the page expects none would open in its place.
  for (const type of ["dragover", "drop"] as const) {
    window.addEventListener(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "none";
    });
  }
}

function isBrowserKey(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase();
  if (/^f\d+$/.test(key)) return key !== "f11";
  if (key === "escape") return event.shiftKey; // lists the browser's tasks
  if (event.getModifierState("AltGraph")) return false;
  if (event.altKey) return true;
  if (!event.ctrlKey) return false;
  return !CTRL_SHIFT_KEYS.includes(key) && (event.shiftKey || !CTRL_KEYS.includes(key));
}
