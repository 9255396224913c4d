import { Languages } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";
import { LongText } from "../text/long-text";
import "./message-dialogs.css";

interface InlineTranslationProps {
  text: string;
  onHide: () => void;
}

/** Stands under the words of a message. */
export function InlineTranslation({ text: words, onHide }: InlineTranslationProps) {
  const text = useText();
  const engine = useEngine();
  const copy = () =>
    navigator.clipboard.writeText(words).catch(() => engine.notice("error", "Couldn't copy that."));
  return (
    <div className="message-dialogs-translation">
      <p className="faint">
        <Languages size={14} aria-hidden /> {text("tr_done")}
      </p>
      <p dir="auto">
        <LongText text={words} draw={(part) => part} />
      </p>
      <button type="button" className="button plain small" onClick={() => void copy()}>
        {text("tr_copy")}
      </button>
      <button type="button" className="button plain small" onClick={onHide}>
        {text("tr_original")}
      </button>
    </div>
  );
}
