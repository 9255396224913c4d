/**
 * A field of several lines. A text that a browser would lay out for seconds at each key is shown by its beginning: it can
 * be kept and sent, but not changed.
 */
import type { ComponentProps, InputEvent, SyntheticEvent } from "react";
import { isSlowText } from "../../messages/costly-letters";
import { firstWords } from "../../messages/message-preview";
import "./words-field.css";

/**
 * Of what is dictated or put in by a tool, a browser writes each line by itself, and tells of it: a long log takes seconds.
 * As markup it goes in at once, and the browser's undo takes it back.
 */
const MANY_LINES = /(\n[^\n]*){100}/;
const MARKUP: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;" };

/** What was taken in last, and the person's own words before it. */
let lastTaken = { whole: "", before: "" };

interface WordsFieldProps extends Omit<ComponentProps<"textarea">, "value" | "onChange"> {
  value: string;
  onValue: (text: string) => void;
}

export function WordsField({ value, onValue, onPaste, ...field }: WordsFieldProps) {
  const isFixed = isSlowText(value);
  /** Before the browser gets to see it. */
  const takeSlow = (event: SyntheticEvent<HTMLTextAreaElement>, given: DataTransfer) => {
    const { selectionStart, selectionEnd } = event.currentTarget;
    const words = given.getData("text/plain").replace(/\r\n?/g, "\n");
    const whole = value.slice(0, selectionStart) + words + value.slice(selectionEnd);
    if (isFixed || event.isDefaultPrevented() || !isSlowText(whole)) return;
    event.preventDefault();
    lastTaken = { whole, before: value };
    onValue(whole);
  };
  const takeManyLines = (event: InputEvent<HTMLTextAreaElement>) => {
    if (isFixed || !MANY_LINES.test(event.data)) return;
    event.preventDefault();
    document.execCommand(
      "insertHTML",
      false,
      event.data.replace(/[&<]/g, (sign) => MARKUP[sign] ?? sign),
    );
  };
  return (
    <textarea
      {...field}
      readOnly={isFixed || field.readOnly}
      value={isFixed ? `${firstWords(value)}…` : value}
      // Undoing may still reach a field that can't be typed in.
      onChange={(event) => !isFixed && onValue(event.target.value)}
      onBeforeInput={takeManyLines}
      onPaste={(event) => {
        onPaste?.(event);
        takeSlow(event, event.clipboardData);
      }}
      onDrop={(event) => takeSlow(event, event.dataTransfer)}
    />
  );
}

/** Stands below the field, for as long as its text can't be changed. */
export function WordsFieldNote({ value, onValue }: Pick<WordsFieldProps, "value" | "onValue">) {
  if (!isSlowText(value)) return null;
  return (
    <p className="words-field-note" role="status">
      This text is too long to be changed here.
      <button
        type="button"
        className="link-button"
        onClick={() => onValue(value === lastTaken.whole ? lastTaken.before : "")}
      >
        Remove it
      </button>
    </p>
  );
}
