/** The field in which a message is rewritten, in its place. */
import { type FormEvent, type KeyboardEvent, useRef, useState } from "react";
import { LONGEST_TEXT } from "../../../contract/messages/message-payload";
import { editMessage, maySaveEdit } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { useFocusReturn } from "../../application/ui/keys/focus";
import { CharacterMeter } from "../composer/character-meter";
import { useMessagePlace } from "./message-place";
import { unfinishedEdits } from "./unfinished-edits";

export function InlineEdit({ message }: { message: LocalMessage }) {
  const engine = useEngine();
  const { edit } = useMessagePlace();
  const form = useRef<HTMLFormElement>(null);
  useFocusReturn(form);
  const [text, setText] = useState(() => {
    const left = unfinishedEdits(engine).get(message.id);
    // What was saved and has been changed since isn't to come back by itself.
    const isLeft = left && (!left.isSaved || left.message.text === message.text);
    return isLeft ? left.text : message.text;
  });
  const isSavable = text.trim() !== "" && text.trim().length <= LONGEST_TEXT;
  const keep = (written: string, isSaved = false) =>
    unfinishedEdits(engine).set(message.id, { text: written, message, isSaved });
  const write = (written: string) => {
    setText(written);
    keep(written);
  };
  const cancel = () => {
    unfinishedEdits(engine).delete(message.id);
    edit(null);
  };
  const save = (event?: FormEvent) => {
    event?.preventDefault();
    if (text.trim().length > LONGEST_TEXT) return;
    if (!text.trim() || text.trim() === message.text) return cancel();
    // The words stay, to be copied or saved later.
    if (!maySaveEdit(engine, message)) return;
    keep(text, true);
    void editMessage(engine, message, text);
    edit(null);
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
      <textarea
        className="input"
        aria-label="Edit message"
        dir="auto"
        // biome-ignore lint/a11y/noAutofocus: whoever asks for the field wants to write in it
        autoFocus
        onFocus={({ currentTarget }) => currentTarget.setSelectionRange(text.length, text.length)}
        value={text}
        onChange={(event) => write(event.target.value)}
        onKeyDown={pressKey}
      />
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
