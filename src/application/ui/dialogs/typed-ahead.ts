/**
 * Whoever opens something by its keys types on at once. While it is still being loaded, the message box behind it would get
 * the words, and Enter would send them there: they wait for the field that was meant instead, and so does what is typed
 * while they are written there.
 */
import { useEffect } from "react";
import { isChord } from "../../preferences/shortcuts";
import { dialogFocusStack } from "../focus";
import { stopsIn } from "../focus-stops";

const COMMANDS = ["Enter", "Backspace", "Tab"];

/** Whether the focus is where the words belong. */
type IsThere = (focused: Element) => boolean;

const isInDialog: IsThere = (focused) => dialogFocusStack.at(-1)?.contains(focused) === true;

/** For as long as it is drawn. */
export function TypedAhead({ isThere = isInDialog }: { isThere?: IsThere }): null {
  useEffect(() => holdTyping(isThere), [isThere]);
  return null;
}

function stepFrom(focused: Element): void {
  const stops = stopsIn(focused.closest<HTMLElement>('[role="dialog"]') ?? document.body);
  stops.find((stop) => focused.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING)?.focus();
}

/** The returned function writes what was typed since, once the focus is there; words for what never came are dropped. */
export function holdTyping(isThere: IsThere): () => void {
  const typed: string[] = [];
  let written: KeyboardEvent | null = null;
  const keep = (event: KeyboardEvent) => {
    const { key } = event;
    const isHeld = [...key].length === 1 || (COMMANDS.includes(key) && !event.shiftKey);
    if (event === written || isChord(event) || !isHeld) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    typed.push(key);
  };
  const writeThere = async () => {
    for (let key = typed.shift(); key !== undefined; key = typed.shift()) {
      // It takes the focus as it opens, and draws what each key has changed.
      await new Promise((done) => setTimeout(done));
      const { activeElement } = document;
      if (!activeElement || !isThere(activeElement)) return;
      written = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
      if (key === "Enter") activeElement.dispatchEvent(written);
      else if (key === "Backspace") document.execCommand("delete");
      else if (key === "Tab") stepFrom(activeElement);
      else document.execCommand("insertText", false, key);
    }
  };
  const letGo = () => {
    window.removeEventListener("keydown", keep, { capture: true });
    window.removeEventListener("pointerdown", letGo, { capture: true });
  };
  window.addEventListener("keydown", keep, { capture: true });
  // Whoever presses something else meanwhile goes on there.
  window.addEventListener("pointerdown", letGo, { capture: true });
  return () => void writeThere().finally(letGo);
}
