/** Ready-made looks. The service lays them over the page, so they are saved as soon as they are chosen. */
import { useState } from "react";
import { LOBBY_TEMPLATES } from "../lobby-look";
import type { LobbyEditorState } from "./use-lobby-editor";
import "./template-picker.css";

export function LobbyTemplatePicker({ editor }: { editor: LobbyEditorState }) {
  const { count, draft, applyTemplate } = editor;
  const [chosen, setChosen] = useState<string | null>(null);
  const isHeld = count > 0;
  const choose = async (key: string) => {
    setChosen(key);
    await applyTemplate(key);
    setChosen(null);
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
            onClick={() => void choose(key)}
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
    </>
  );
}
