import { type KeyboardEvent, useId, useState } from "react";
import { buildTemplateLink, parseTemplateCode, templateCodeOfLink } from "../application/navigation/links";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { FormField } from "../application/ui/forms/forms";
import "./template-link-field.css";

/** Leads from the plain way to start a community to the plan that another one shares. */
export function TemplateLinkField() {
  const id = useId();
  const dialogs = useShellDialogs();
  const [typed, setTyped] = useState("");
  const [isWrong, setWrong] = useState(false);
  const openTemplate = (code: string | null): boolean => {
    if (code) dialogs.open({ kind: "template", code });
    return code !== null;
  };
  const open = () => setWrong(!openTemplate(parseTemplateCode(typed)));
  /** The form around it isn't meant. */
  const openOnEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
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
          onChange={(event) => {
            setTyped(event.target.value);
            setWrong(false);
          }}
          onKeyDown={openOnEnter}
          // Who pastes a whole link has said enough: "Create community" below would pass it over.
          onPaste={(event) => {
            if (openTemplate(templateCodeOfLink(event.clipboardData.getData("text")))) event.preventDefault();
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
