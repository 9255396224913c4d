/** The field in which a message is rewritten, in its place. */
import { type FormEvent, type KeyboardEvent, useRef, useState } from "react";
import { LONGEST_TEXT } from "../../../contract/messages/message-payload";
import { engineMemory } from "../../application/engine/engine";
import { editMessage } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { holdPage } from "../../application/navigation/leaving";
import { useEngine } from "../../application/state/engine-context";
import { WordsField, WordsFieldNote } from "../../application/ui/forms/words-field";
import { CharacterMeter } from "../composer/character-meter";
import { useStrayWords } from "../composer/use-stray-words";
import { useMessagePlace } from "./message-place";

interface Unfinished {
  text: string;
  instead: string;
  isSaved: boolean;
}

/**
 * By the message: what was being written in its place when its field went away. An edit that is refused shows the words
 * of before again; the new ones are still here then.
 */
const unfinished = engineMemory((engine) => {
  const edits = new Map<string, Unfinished>();
  const wouldBeLost = ({ text, instead, isSaved }: Unfinished) => !isSaved && text !== instead;
  holdPage(() => !engine.live.aborted && [...edits.values()].some(wouldBeLost));
  return edits;
});

export function InlineEdit({ message }: { message: LocalMessage }) {
  const engine = useEngine();
  const { edit } = useMessagePlace();
  const form = useRef<HTMLFormElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  useStrayWords(field);
  const [text, setText] = useState(() => {
    const left = unfinished(engine).get(message.id);
    return left?.instead === message.text ? left.text : message.text;
  });
  const isSavable = text.trim() !== "" && text.trim().length <= LONGEST_TEXT;
  const keep = (written: string, isSaved = false) =>
    unfinished(engine).set(message.id, { text: written, instead: message.text, isSaved });
  const write = (written: string) => {
    setText(written);
    keep(written);
  };
  const close = () => {
    // The keys go on where the field was.
    form.current?.closest<HTMLElement>(".message-row")?.focus({ preventScroll: true });
    edit(null);
  };
  const cancel = () => {
    unfinished(engine).delete(message.id);
    close();
  };
  const save = (event?: FormEvent) => {
    event?.preventDefault();
    if (text.trim().length > LONGEST_TEXT) return;
    if (!text.trim() || text.trim() === message.text) return cancel();
    keep(text, true);
    void editMessage(engine, message, text);
    close();
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.key === "Escape") {
      event.preventDefault();
      cancel();
    } else if (event.key === "Enter" && !event.shiftKey) {
      event.preventDefault();
      save();
    }
  };
  return (
    <form ref={form} className="inline-edit" onSubmit={save}>
      <WordsField
        ref={field}
        className="input"
        aria-label="Edit message"
        dir="auto"
        // Whoever asks for the field wants to write in it.
        autoFocus
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(text.length, text.length)}
        value={text}
        onValue={write}
        onKeyDown={pressKey}
      />
      <WordsFieldNote value={text} onRemove={() => write("")} />
      <div className="inline-edit-foot">
        <small>Enter to save · Esc to cancel</small>
        <CharacterMeter text={text} limit={LONGEST_TEXT} />
        <button type="button" className="button secondary small" onClick={cancel}>
          Cancel
        </button>
        <button type="submit" className="button small" disabled={!isSavable}>
          Save
        </button>
      </div>
    </form>
  );
}
