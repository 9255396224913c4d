/** Ready-made looks. The service lays them over the page, so they are saved as soon as they are chosen. */
import { useState } from "react";
import { useQuestion } from "../../../application/ui/dialogs/question";
import { LOBBY_TEMPLATES } from "../lobby-look";
import type { LobbyEditorState } from "./use-lobby-editor";
import "./template-picker.css";

export function LobbyTemplatePicker({ editor }: { editor: LobbyEditorState }) {
  const { count, draft, applyTemplate, hasOwnLook } = editor;
  const question = useQuestion();
  // The key of the template being applied, so that only its button is marked busy while draft.busy
  // disables them all.
  const [chosen, setChosen] = useState<string | null>(null);
  // count compares the draft with what is saved, so setting a field back to its saved value frees
  // the templates again.
  const isHeld = count > 0;
  const apply = async (key: string) => {
    setChosen(key);
    await applyTemplate(key);
    setChosen(null);
  };
  const choose = (key: string, name: string) => {
    const text = "It takes the place of the look and the order of the cards that the lobby has now.";
    // hasOwnLook is false while nothing has ever been saved, and also while the saved look equals
    // the one the last template gave. So somebody trying one template after another is not asked
    // each time, but is asked again after saving a look of their own.
    if (hasOwnLook)
      question.ask({ title: `Use the template ${name}?`, text, confirm: "Use it" }, () => void apply(key));
    else void apply(key);
  };
  return (
    <>
      <p className="faint">
        {isHeld
          ? "Save or cancel your changes first: a template is saved as soon as you pick it."
          : "A template sets the look and the order of the cards. Your text, channels and buttons stay."}
      </p>
      <div className="template-picker">
        {LOBBY_TEMPLATES.map(({ key, name, blurb, colors }) => (
          <button
            key={key}
            type="button"
            disabled={isHeld || draft.busy}
            aria-busy={chosen === key}
            onClick={() => choose(key, name)}
          >
            <span className="template-picker-colors" aria-hidden>
              {colors.map((color) => (
                <i key={color} style={{ background: color }} />
              ))}
            </span>
            <strong>{name}</strong>
            <small>{blurb}</small>
          </button>
        ))}
      </div>
      {question.ui}
    </>
  );
}
