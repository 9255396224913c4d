import { hasMouse } from "../../application/ui/viewport";

/**
 * Writes in a text field as if the user had typed it, in place of a part of its text: the field tells of the change by
 * itself, the caret stands behind it, and the browser's undo takes it back. No other way leaves the undo history whole.
 */
export function typeInto(
  field: HTMLTextAreaElement,
  text: string,
  start = field.selectionStart,
  end = field.selectionEnd,
): void {
  field.focus();
  field.setSelectionRange(start, end);
  document.execCommand("insertText", false, text);
  // Whoever picks emoji with a finger needs no keyboard over half of the screen.
  if (!hasMouse()) field.blur();
}
