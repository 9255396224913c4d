import { Check, Copy } from "lucide-react";
import { useState } from "react";
import { useText } from "../../i18n/text";
import "./copy.css";

interface CopyButtonProps {
  text: string;
  /** The accessible name. */
  label: string;
  disabled?: boolean;
}

export function CopyButton({ text, label, disabled }: CopyButtonProps) {
  const words = useText();
  const [copiedText, setCopiedText] = useState<string | null>(null);
  const copied = copiedText === text;
  const copy = async () => {
    try {
      await navigator.clipboard.writeText(text);
      setCopiedText(text);
    } catch {
      // The button goes on saying "Copy": nothing was copied.
    }
  };
  const Icon = copied ? Check : Copy;
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={label}
      disabled={disabled}
      onClick={copy}
    >
      <Icon size={14} aria-hidden />
      {words(copied ? "common_copied" : "common_copy")}
    </button>
  );
}

interface OneTimeSecretBoxProps {
  title: string;
  secret: string;
  onDone: () => void;
}

export function OneTimeSecretBox({ title, secret, onDone }: OneTimeSecretBoxProps) {
  return (
    <div className="secret-box" role="alert">
      <strong>{title}</strong>
      <p>
        Copy it now and keep it somewhere safe. Vantro doesn't keep it, so it can't be shown again. Anyone who
        has it can act as this.
      </p>
      <div className="secret-row">
        <code>{secret}</code>
        <CopyButton text={secret} label={`Copy ${title.toLowerCase()}`} />
      </div>
      <button type="button" className="button small" onClick={onDone}>
        I've saved it
      </button>
    </div>
  );
}
