/** One coloured box of a post, framed in its colour. */
import { Heading2 } from "lucide-react";
import { type CSSProperties, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { embedColorHex } from "../../application/messages/rich/bot-fields";
import { AnyColor } from "../../application/ui/forms/color-swatches";
import { TextField } from "../../application/ui/forms/forms";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { MoveButtons } from "../../application/ui/lists/move-buttons";
import {
  ADDRESS_INPUT,
  POST_BUILDER_LIMITS,
  type PostBoxDraft,
  parseBoxColor,
  USUAL_COLOUR,
} from "./post-draft";
import "./box-editor.css";

/**
 * The sign and the sample word are kept apart, so that adding a heading can select the word
 * without the sign.
 */
const HEADING_SIGN = "## ";
const HEADING = "Heading";

/**
 * The index counts from 0, while the labels count from 1. Moves are given as an offset of one
 * place, and the owner of the list carries them out.
 */
interface BoxEditorProps {
  box: PostBoxDraft;
  index: number;
  count: number;
  onChange: (box: PostBoxDraft) => void;
  onMove: (offset: -1 | 1) => void;
  onRemove: () => void;
}

/**
 * Edits one box without keeping a copy: each change hands a whole new box to the owner, and the
 * fields show what comes back. Only whether the further fields are open is kept here.
 */
export function BoxEditor({ box, index, count, onChange, onMove, onRemove }: BoxEditorProps) {
  const name = `Box ${index + 1}`;
  const lower = `box ${index + 1}`;
  const { color, title, description } = box;
  // Opens the further fields at the start if one of them is filled, so nothing already written is
  // hidden. This is decided once; afterwards only the button changes it. The list of fields is
  // declared further down, which works because it is read only when a box is drawn.
  const [isMore, setMore] = useState(() => MORE_FIELDS.some(({ field }) => box[field] !== ""));
  const text = useRef<HTMLTextAreaElement>(null);
  // A colour that can't be read falls back to the usual one for the edge and the picker, while the
  // draft keeps what it has.
  const shownColour = embedColorHex(parseBoxColor(color)) ?? USUAL_COLOUR;
  // Builds on the box of the current drawing, so changes that belong together should go into one
  // call: a second call from the same drawing would undo the first.
  const change = (changes: Partial<PostBoxDraft>) => onChange({ ...box, ...changes });
  const addHeading = () => {
    // A line break goes in only after existing text. "Hello" becomes "Hello", a break and "##
    // Heading", while an empty text begins with the sign at once.
    const before = description && `${description}\n`;
    // The new text must be in the text area before the selection is set. An ordinary update could
    // come later, and the selection would then be measured on the old text.
    flushSync(() => change({ description: before + HEADING_SIGN + HEADING }));
    // What is typed next is the heading.
    text.current?.focus();
    // With "Hello" before it, the selection runs from 9 to 16: past the break and the sign, over
    // just the sample word.
    text.current?.setSelectionRange(before.length + HEADING_SIGN.length, text.current.value.length);
  };
  return (
    <fieldset className="box-editor" aria-label={name} style={{ "--edge": shownColour } as CSSProperties}>
      <div className="box-editor-head">
        <strong>{name}</strong>
        <MoveButtons
          names={[`Move ${lower} up`, `Move ${lower} down`]}
          place={index}
          count={count}
          onMove={onMove}
        />
        <RemoveButton label={`Remove ${lower}`} onClick={onRemove} />
      </div>
      <div className="box-editor-line">
        <AnyColor
          label={`${name} colour`}
          value={shownColour}
          onColor={(picked) => change({ color: picked })}
        />
        <input
          className="input"
          aria-label={`${name} title`}
          placeholder="Title"
          dir="auto"
          maxLength={POST_BUILDER_LIMITS.title}
          value={title}
          onChange={(event) => change({ title: event.target.value })}
        />
      </div>
      <textarea
        ref={text}
        className="input text-area"
        aria-label={`${name} text`}
        placeholder="Text: **bold**, *italic*, [a link](https://…), - lists"
        dir="auto"
        rows={4}
        maxLength={POST_BUILDER_LIMITS.description}
        value={description}
        onChange={(event) => change({ description: event.target.value })}
      />
      <div className="box-editor-line">
        <button type="button" className="button secondary small" onClick={addHeading}>
          <Heading2 size={16} aria-hidden />
          Add heading
        </button>
        <button
          type="button"
          className="button secondary small"
          aria-expanded={isMore}
          onClick={() => setMore(!isMore)}
        >
          More
        </button>
      </div>
      {isMore && <MoreFields box={box} onChange={change} />}
    </fieldset>
  );
}

/**
 * Decides both which fields are drawn and whether a box opens with them showing. The shared
 * address settings are spread first, so that a placeholder given after them wins.
 */
const MORE_FIELDS = [
  { ...ADDRESS_INPUT, field: "url", label: "Title link" },
  { field: "author", label: "Author line", dir: "auto", maxLength: POST_BUILDER_LIMITS.author },
  { ...ADDRESS_INPUT, field: "image", label: "Big picture", placeholder: "https://… (under the text)" },
  { ...ADDRESS_INPUT, field: "thumbnail", label: "Small picture", placeholder: "https://… (top right)" },
  { field: "footer", label: "Footer", dir: "auto", maxLength: POST_BUILDER_LIMITS.footer },
] as const;

interface MoreFieldsProps {
  box: PostBoxDraft;
  onChange: (changes: Partial<PostBoxDraft>) => void;
}

/**
 * The field's name is taken out and the rest goes to the input as it is. A change carries only
 * that one field, which the editor merges into the box.
 */
function MoreFields({ box, onChange }: MoreFieldsProps) {
  return MORE_FIELDS.map(({ field, ...input }) => (
    <TextField key={field} {...input} value={box[field]} onValue={(text) => onChange({ [field]: text })} />
  ));
}
