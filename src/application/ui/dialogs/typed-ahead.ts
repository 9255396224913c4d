/**
 * Whoever opens a dialog by its keys types on at once. While it is still being loaded, the message box behind it would get
 * the words, and Enter would send them there: they wait for the dialog's own field instead, and so does what is typed while
 * they are written there.
 */
import { useEffect } from "react";
import { isChord } from "../../preferences/shortcuts";
import { dialogFocusStack } from "../focus";

const COMMANDS = ["Enter", "Backspace"];

export function TypedAhead(): null {
  useEffect(() => {
    const typed: string[] = [];
    let written: KeyboardEvent | null = null;
    const keep = (event: KeyboardEvent) => {
      const { key } = event;
      if (event === written || isChord(event) || ([...key].length > 1 && !COMMANDS.includes(key))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      typed.push(key);
    };
    const writeInDialog = async () => {
      for (let key = typed.shift(); key !== undefined; key = typed.shift()) {
        // The dialog takes the focus as it opens, and draws what each key has changed.
        await new Promise((done) => setTimeout(done));
        const { activeElement } = document;
        if (!dialogFocusStack.at(-1)?.contains(activeElement)) return;
        written = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
        if (key === "Enter") activeElement?.dispatchEvent(written);
        else if (key === "Backspace") document.execCommand("delete");
        else document.execCommand("insertText", false, key);
      }
    };
    window.addEventListener("keydown", keep, { capture: true });
    return () => {
      void writeInDialog().finally(() => window.removeEventListener("keydown", keep, { capture: true }));
    };
  }, []);
  return null;
}
