/** Whoever clicks into what was said writes in the message box after that, and is still at the message for some keys. */
import { comboFromKeyEvent } from "../../preferences/shortcuts";
import { isInText } from "./focus-stops";
import { lastDeed } from "./last-deed";
import { boxAt } from "./message-boxes";
import { targetOf } from "./who-gets";

export function noteClicked(): void {
  const selection = window.getSelection();
  if (!isInText() && selection?.rangeCount) lastDeed.clicked = selection.getRangeAt(0).cloneRange();
}

/** A press with Shift marks all that is between the two. */
export function markFromClicked(): void {
  const { clicked } = lastDeed;
  if (clicked && isInText()) window.getSelection()?.collapse(clicked.startContainer, clicked.startOffset);
}

/** Takes the focus back for a key that does something there. True says that it has done it. */
export function goBackToMessages(event: KeyboardEvent): boolean {
  const field = boxAt(document.activeElement)?.field.current;
  const pressed = lastDeed.pressed?.deref();
  const log = pressed?.closest<HTMLElement>('[role="log"]');
  if (!log || !(field instanceof HTMLTextAreaElement)) return false;
  const meant = targetOf(comboFromKeyEvent(event), field.value === "");
  if (meant === "text") return false;
  const message = meant === "message" ? pressed?.closest<HTMLElement>("article[tabindex]") : null;
  const target = message ?? log;
  lastDeed.pressed = null;
  target.focus({ preventScroll: true });
  // This event is on its way to the text already.
  return !target.dispatchEvent(new KeyboardEvent(event.type, event));
}
