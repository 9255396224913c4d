/** Texts whose fields are gone, each with a button that copies it. */
import type { KeptText } from "../application/navigation/shell-dialogs";
import { useEngine } from "../application/state/engine-context";
import { copyAndTell } from "../application/ui/clipboard";
import { TextArea } from "../application/ui/forms/text-area";
import "./kept-texts.css";

/**
 * The key joins label and text, so two texts from fields with the same label stay apart as long as
 * the texts differ. The fields are read-only, which is why onValue does nothing.
 */
export function KeptTexts({ words }: { words: readonly KeptText[] }) {
  const engine = useEngine();
  return words.map(({ label, text }) => (
    <div key={`${label} ${text}`} className="kept-texts-one">
      <TextArea label={label} rows={2} readOnly value={text} onValue={() => {}} />
      <button
        type="button"
        className="button secondary small"
        onClick={() => void copyAndTell(engine, text, "Text copied.")}
      >
        Copy
      </button>
    </div>
  ));
}
