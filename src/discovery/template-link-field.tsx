/*
 * Takes a template link that is typed or pasted and opens the dialog for its template. The hook
 * holds the text and whether it was refused, while the field draws both and reports keys, pastes
 * and clicks back to it. Both ways in meet in `openTemplate`, which answers whether there was a
 * code.
 */
import { type KeyboardEvent, useId, useState } from "react";
import { buildTemplateLink, parseTemplateCode, templateCodeOfLink } from "../application/navigation/links";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { FormField } from "../application/ui/forms/forms";
import "./template-link-field.css";

/** Leads from the plain way to start a community to the plan that another one shares. */
export function useTemplateLink() {
  const dialogs = useShellDialogs();
  const [typed, setTyped] = useState("");
  const [isWrong, setWrong] = useState(false);
  // Null stands for text in which no code was found: nothing opens and the answer is false. `open`
  // turns that into the error message, `take` into an ordinary paste.
  const openTemplate = (code: string | null): boolean => {
    if (code) dialogs.open({ kind: "template", code });
    return code !== null;
  };
  return {
    typed,
    isWrong,
    // Any edit withdraws the error, which returns only with the next attempt to open.
    type: (text: string) => {
      setTyped(text);
      setWrong(false);
    },
    open: () => setWrong(!openTemplate(parseTemplateCode(typed))),
    /** Who pastes a whole link has said enough. */
    take: (pasted: string) => openTemplate(templateCodeOfLink(pasted)),
  };
}

export function TemplateLinkField({ link }: { link: ReturnType<typeof useTemplateLink> }) {
  const id = useId();
  const { typed, isWrong, type, open, take } = link;
  /** The form around it isn't meant. */
  const openOnEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    // Enter in an input would otherwise submit the surrounding form as well as open the template.
    event.preventDefault();
    open();
  };
  return (
    <FormField id={id} label="Or start from a template link">
      <div className="template-link-field">
        <input
          id={id}
          className="input"
          placeholder="Paste a template link"
          autoComplete="off"
          spellCheck={false}
          data-unmissed
          aria-describedby={isWrong ? `${id}-wrong` : undefined}
          value={typed}
          onChange={(event) => type(event.target.value)}
          onKeyDown={openOnEnter}
          onPaste={(event) => {
            // Only a paste that led to a template is held back. Any other text lands in the field
            // as usual and passes through `type`.
            if (take(event.clipboardData.getData("text"))) event.preventDefault();
          }}
        />
        <button type="button" className="button secondary" disabled={!typed.trim()} onClick={open}>
          Use template
        </button>
      </div>
      {isWrong && (
        <p id={`${id}-wrong`} className="template-link-field-wrong" role="alert">
          That isn't a template link. Template links look like {buildTemplateLink("ABCD1234EFGH")}.
        </p>
      )}
    </FormField>
  );
}
