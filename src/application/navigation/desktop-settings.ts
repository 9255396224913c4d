/** What is set for this computer stands outside of the account: the desktop app's own frame shows it. */
const EVENT = "vantro:desktop-settings";

/** Where they open. */
export type DesktopSettingsPart = "top" | "permissions" | "behavior";

export function openDesktopSettings(part: DesktopSettingsPart = "top"): void {
  window.dispatchEvent(new CustomEvent(EVENT, { detail: part }));
}

export function onDesktopSettings(listener: (part: DesktopSettingsPart) => void): () => void {
  const open = (event: Event) => listener((event as CustomEvent<DesktopSettingsPart>).detail);
  window.addEventListener(EVENT, open);
  return () => window.removeEventListener(EVENT, open);
}
