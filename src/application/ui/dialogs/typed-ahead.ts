/**
 * Whoever opens a dialog by its keys types on at once. While it is still being loaded, the message box behind it would get
 * the words, and Enter would send them there: they wait for the dialog's own field instead.
 */
import { useEffect } from "react";
import { isChord } from "../../preferences/shortcuts";
import { dialogFocusStack } from "../focus";

export function TypedAhead(): null {
  useEffect(() => {
    const typed: string[] = [];
    const keep = (event: KeyboardEvent) => {
      const { key } = event;
      if (isChord(event) || ([...key].length > 1 && key !== "Enter")) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      typed.push(key);
    };
    window.addEventListener("keydown", keep, { capture: true });
    return () => {
      window.removeEventListener("keydown", keep, { capture: true });
      void typeInDialog(typed);
    };
  }, []);
  return null;
}

async function typeInDialog(keys: readonly string[]): Promise<void> {
  for (const key of keys) {
    // The dialog takes the focus as it opens, and draws what each key has changed.
    await new Promise((done) => setTimeout(done));
    const { activeElement } = document;
    if (!dialogFocusStack.at(-1)?.contains(activeElement)) return;
    if (key !== "Enter") document.execCommand("insertText", false, key);
    else activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  }
}
