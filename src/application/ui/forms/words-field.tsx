/**
 * A field of several lines. A text that comes as a whole, and that a browser would lay out for seconds at each key, is shown
 * by its beginning: it can be kept, copied and sent, but not changed. What somebody types themselves never closes the field.
 */
import { type ComponentProps, type InputEvent, type SyntheticEvent, useState } from "react";
import { isSlowText } from "../../messages/costly-letters";
import { firstWords } from "../../messages/message-preview";
import { copyText } from "../clipboard";
import "./words-field.css";

/**
 * Of what is dictated or put in by a tool, a browser writes each line by itself, and tells of it: a long log takes seconds.
 * As markup it goes in at once, and the browser's undo takes it back.
 */
const MANY_LINES = /(\n[^\n]*){100}/;
const MARKUP: Readonly<Record<string, string>> = { "&": "&amp;", "<": "&lt;" };

/** What was taken in last, and the person's own words before it. */
let lastTaken = { whole: "", before: "" };

/** What is longer wasn't typed. */
const LONGEST_STEP = 1000;
const MOST_TYPED = 10;

/** Slow texts that came about under somebody's hands, as they stand now. */
const typed = new Set<string>();

function keepOpen(before: string, text: string): void {
  typed.delete(before);
  typed.add(text);
  for (const oldest of typed) if (typed.size > MOST_TYPED) typed.delete(oldest);
}

const isClosed = (text: string) => isSlowText(text) && !typed.has(text);

interface WordsFieldProps extends Omit<ComponentProps<"textarea">, "value" | "onChange"> {
  value: string;
  onValue: (text: string) => void;
}

export function WordsField({ value, onValue, onPaste, ...field }: WordsFieldProps) {
  const isFixed = isClosed(value);
  const change = (text: string) => {
    if (isFixed) return;
    if (Math.abs(text.length - value.length) <= LONGEST_STEP && isSlowText(text)) keepOpen(value, text);
    onValue(text);
  };
  /** Before the browser gets to see it. */
  const takeSlow = (event: SyntheticEvent<HTMLTextAreaElement>, given: DataTransfer) => {
    const { selectionStart, selectionEnd } = event.currentTarget;
    const words = given.getData("text/plain").replace(/\r\n?/g, "\n");
    const whole = value.slice(0, selectionStart) + words + value.slice(selectionEnd);
    if (isFixed || event.isDefaultPrevented() || words.length <= LONGEST_STEP || !isSlowText(whole)) return;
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
      onChange={(event) => change(event.target.value)}
      onBeforeInput={takeManyLines}
      onPaste={(event) => {
        onPaste?.(event);
        takeSlow(event, event.clipboardData);
      }}
      onDrop={(event) => takeSlow(event, event.dataTransfer)}
    />
  );
}

/** Stands below the field, for as long as its text can't be changed, or can be had back. */
export function WordsFieldNote({ value, onValue }: Pick<WordsFieldProps, "value" | "onValue">) {
  const [removed, setRemoved] = useState<{ whole: string; left: string } | null>(null);
  const [copied, setCopied] = useState<{ text: string; isDone: boolean } | null>(null);
  if (removed && value === removed.left) {
    return (
      <p className="words-field-note" role="status">
        The long text is removed.
        <button type="button" className="link-button" onClick={() => onValue(removed.whole)}>
          Put it back
        </button>
      </p>
    );
  }
  if (!isClosed(value)) return null;
  const copy = async () => setCopied({ text: value, isDone: await copyText(value) });
  const remove = () => {
    const left = value === lastTaken.whole ? lastTaken.before : "";
    setRemoved({ whole: value, left });
    onValue(left);
  };
  const answer = copied?.isDone ? "Copied" : "Couldn't copy it";
  return (
    <p className="words-field-note" role="status">
      This text is too long to be changed here.
      <button type="button" className="link-button" onClick={() => void copy()}>
        {copied?.text === value ? answer : "Copy it"}
      </button>
      <button type="button" className="link-button" onClick={remove}>
        Remove it
      </button>
    </p>
  );
}
