import { Check, Copy } from "lucide-react";
import { useText } from "../../i18n/text";
import { useCopied } from "./use-copied";
import "./copy.css";

interface CopyButtonProps {
  text: string;
  /** The accessible name, where "Copy" doesn't say enough. */
  label?: string;
  disabled?: boolean;
  /** How long it says that the text was copied; for good without it. */
  shownForMs?: number;
}

export function CopyButton({ text, label, disabled, shownForMs }: CopyButtonProps) {
  const words = useText();
  const { copied, copy } = useCopied(shownForMs ?? null);
  const isCopied = copied === text;
  const Icon = isCopied ? Check : Copy;
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={label}
      disabled={disabled}
      onClick={() => void copy(text)}
    >
      <Icon size={14} aria-hidden />
      {words(isCopied ? "common_copied" : "common_copy")}
    </button>
  );
}

const SECRET_TEXT =
  "Copy it now and keep it somewhere safe. Vantro doesn't keep it, so it can't be shown again. Anyone who has it can act as this.";

interface OneTimeSecretBoxProps {
  title: string;
  /** What it can do, for whoever it gets out to. */
  text?: string;
  secret: string;
  copyLabel?: string;
  onDone: () => void;
}

export function OneTimeSecretBox(props: OneTimeSecretBoxProps) {
  const { title, text = SECRET_TEXT, secret, copyLabel = `Copy ${title.toLowerCase()}`, onDone } = props;
  return (
    <div className="secret-box" role="alert">
      <strong>{title}</strong>
      <p>{text}</p>
      <div className="secret-row">
        <code dir="ltr">{secret}</code>
        <CopyButton text={secret} label={copyLabel} />
      </div>
      <button type="button" className="button small" onClick={onDone}>
        I've saved it
      </button>
    </div>
  );
}
