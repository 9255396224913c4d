/** Keeps from an app's window what only a browser does: new tabs, page menus, shortcuts for reloading and the like. */

/** With Ctrl these edit text or zoom; every other such key is a browser's. */
const APP_KEYS = new Set(
  "a b c i u v x y z + - = 0 Backspace Delete Insert Home End ArrowLeft ArrowRight ArrowUp ArrowDown".split(
    " ",
  ),
);
const OWN_WINDOW = new Set(["", "_self", "_parent", "_top"]);

/** `openElsewhere` gets the address of a link that would open a window or tab. */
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

  window.addEventListener("keydown", (event) => {
    const isFunctionKey = /^F\d+$/.test(event.key) && event.key !== "F11";
    const withModifier = (event.ctrlKey || event.altKey) && !event.getModifierState("AltGraph");
    if (
      isFunctionKey ||
      (withModifier && !APP_KEYS.has(event.key.toLowerCase()) && !APP_KEYS.has(event.key))
    ) {
      event.preventDefault();
    }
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
