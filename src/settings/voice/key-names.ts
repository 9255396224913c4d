/** What a physical key is called, by its code. */
const KEY_NAMES: ReadonlyMap<string, string> = new Map([
  ["Backquote", "`"],
  ["Space", "Space"],
  ["CapsLock", "Caps Lock"],
  ["ControlLeft", "Left Ctrl"],
  ["ControlRight", "Right Ctrl"],
  ["AltLeft", "Left Alt"],
  ["AltRight", "Right Alt"],
  ["ShiftLeft", "Left Shift"],
  ["ShiftRight", "Right Shift"],
  ["MetaLeft", "Left ⌘"],
  ["MetaRight", "Right ⌘"],
]);

/**
 * Listed names go first; otherwise a leading "Key" or "Digit" is cut, so "KeyV" gives "V". Codes
 * without either, such as "Numpad4", come back whole.
 */
export function keyCodeName(code: string): string {
  return KEY_NAMES.get(code) ?? code.replace(/^(?:Key|Digit)/, "");
}
