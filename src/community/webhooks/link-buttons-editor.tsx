/*
 * Edits the link buttons of a post without any state of its own. Each edit, removal or addition
 * builds a new array and passes it whole to onChange, so the caller must store it and render again
 * for the change to show. The inputs cap lengths, while blank labels and bad addresses are left
 * for validatePostDraft to report.
 */
import { AddButton } from "../../application/ui/forms/add-button";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { ADDRESS_INPUT, newPostButton, POST_BUILDER_LIMITS, type PostButtonDraft } from "./post-draft";
import "./link-buttons-editor.css";

interface LinkButtonsEditorProps {
  buttons: readonly PostButtonDraft[];
  onChange: (buttons: readonly PostButtonDraft[]) => void;
}

/** The buttons under a post, each of which opens a page. */
export function LinkButtonsEditor({ buttons, onChange }: LinkButtonsEditorProps) {
  // Finds the row by object identity, so the button must come from the present list: one from an
  // earlier list would match nothing and the edit would be lost. Spreading the button keeps its
  // key, and with it the mounted row and the focus while typing.
  const change = (button: PostButtonDraft, changes: Partial<PostButtonDraft>) =>
    onChange(buttons.map((other) => (other === button ? { ...button, ...changes } : other)));
  return (
    <section className="forms-step" aria-label="Link buttons">
      <h3>Link buttons</h3>
      {buttons.map((button, index) => {
        // Counts from 1 by position, as the sentences of validatePostDraft do.
        const name = `Button ${index + 1}`;
        return (
          <div key={button.key} className="link-buttons-editor-row">
            <input
              className="input emoji"
              aria-label={`${name} emoji`}
              placeholder="🙂"
              maxLength={POST_BUILDER_LIMITS.emoji}
              value={button.emoji}
              onChange={(event) => change(button, { emoji: event.target.value })}
            />
            <input
              className="input"
              aria-label={`${name} label`}
              placeholder="Label"
              dir="auto"
              maxLength={POST_BUILDER_LIMITS.buttonLabel}
              value={button.label}
              onChange={(event) => change(button, { label: event.target.value })}
            />
            <input
              {...ADDRESS_INPUT}
              className="input"
              aria-label={`${name} address`}
              value={button.url}
              onChange={(event) => change(button, { url: event.target.value })}
            />
            <RemoveButton
              label={`Remove button ${index + 1}`}
              onClick={() => onChange(buttons.filter((other) => other !== button))}
            />
          </div>
        );
      })}
      <AddButton
        label="Add button"
        disabled={buttons.length >= POST_BUILDER_LIMITS.buttons}
        onClick={() => onChange([...buttons, newPostButton()])}
      />
    </section>
  );
}
