/** The text field of a message. It grows with its text, and takes files that are pasted into it. */
import type { ClipboardEvent, FocusEvent, KeyboardEvent, RefObject } from "react";
import type { Commands } from "./commands";
import type { Mentions } from "./mentions/mention-suggestions";
import { optionId } from "./suggestion-list";

interface MessageFieldProps {
  field: RefObject<HTMLTextAreaElement | null>;
  label: string;
  placeholder: string;
  value: string;
  enterToSend: boolean;
  /** Their lists belong to this field. */
  mentions: Mentions;
  commands: Commands;
  onValue: (text: string) => void;
  onFocus: (event: FocusEvent) => void;
  onKeyDown: (event: KeyboardEvent) => void;
  onLeave: () => void;
  onFiles: (files: File[]) => void;
}

export function MessageField(props: MessageFieldProps) {
  const { field, label, placeholder, value, enterToSend, mentions, commands } = props;
  const { candidates, index, listId, closeIfLeft } = mentions;
  const named = candidates.length > 0 ? { listId, optionId: optionId(listId, index) } : commands.highlighted;
  const paste = (event: ClipboardEvent) => {
    const files = pastedFiles(event.clipboardData);
    if (files.length === 0) return;
    props.onFiles(files);
    event.preventDefault();
  };
  return (
    <textarea
      ref={field}
      className="composer-field"
      aria-label={label}
      aria-autocomplete="list"
      aria-controls={named?.listId}
      aria-activedescendant={named?.optionId}
      placeholder={placeholder}
      // An empty field has no words whose direction could decide.
      dir={value ? "auto" : undefined}
      rows={1}
      autoCapitalize="sentences"
      spellCheck
      enterKeyHint={enterToSend ? "send" : "enter"}
      value={value}
      onChange={(event) => props.onValue(event.target.value)}
      onFocus={props.onFocus}
      onKeyDown={props.onKeyDown}
      onSelect={closeIfLeft}
      onBlur={props.onLeave}
      onPaste={paste}
    />
  );
}

/** Text that was copied from a document or a table has a picture of itself beside it, which nobody means. */
function pastedFiles({ files, types }: DataTransfer): File[] {
  return types.includes("text/plain") && types.includes("text/html") ? [] : [...files];
}
