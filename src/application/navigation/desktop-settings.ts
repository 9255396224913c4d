/** What is set for this computer stands outside of the account: the desktop app's own frame shows it. */
const EVENT = "vantro:desktop-settings";

export function openDesktopSettings(): void {
  window.dispatchEvent(new Event(EVENT));
}

export function onDesktopSettings(listener: () => void): () => void {
  window.addEventListener(EVENT, listener);
  return () => window.removeEventListener(EVENT, listener);
}
