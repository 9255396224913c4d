import { Check, Copy } from "lucide-react";
import { useState } from "react";
import { useSharedText } from "../../i18n/one-language";
import { UnsavedChanges } from "./dialogs/unsaved-changes";
import { useCopied } from "./use-copied";
import "./copy.css";

interface CopyButtonProps {
  text: string;
  /** The accessible name, where "Copy" doesn't say enough. */
  label?: string;
  disabled?: boolean;
  /** How long it says that the text was copied; for good without it. */
  shownForMs?: number;
  onCopied?: () => void;
}

export function CopyButton({ text, label, disabled, shownForMs, onCopied }: CopyButtonProps) {
  const words = useSharedText();
  const { copied, copy } = useCopied(shownForMs ?? null);
  const isCopied = copied === text;
  const Icon = isCopied ? Check : Copy;
  return (
    <button
      type="button"
      className="button secondary small"
      aria-label={label}
      disabled={disabled}
      onClick={() => void copy(text).then((isDone) => isDone && onCopied?.())}
    >
      <Icon size={14} aria-hidden />
      {words(isCopied ? "common_copied" : "common_copy")}
    </button>
  );
}

const SECRET_TEXT =
  "Copy it now and keep it somewhere safe. Vantro doesn't keep it, so it can't be shown again. Anyone who has it can act as this.";

/** Whoever copies by the keys or from the menu has what is marked. */
export function hasMarked(texts: readonly string[]): boolean {
  const marked = document.getSelection()?.toString() ?? "";
  return texts.every((text) => marked.includes(text));
}

/** Stands beside what is shown this once: whoever hasn't taken it with them is asked before they leave. */
export function OneTimeGuard({ isKept }: { isKept: boolean }) {
  return (
    <UnsavedChanges
      active={!isKept}
      words={{
        title: "Leave without a copy?",
        text: "What is shown here can't be shown again.",
        stay: "Go back",
        leave: "Leave",
      }}
    />
  );
}

interface OneTimeSecretBoxProps {
  title: string;
  /** What it can do, for whoever it gets out to. */
  text?: string;
  secret: string;
  copyLabel?: string;
  onKept?: () => void;
  onDone: () => void;
}

/** It may stand far from the button that has brought it, out of sight. */
function goTo(box: HTMLElement | null): void {
  box?.querySelector("button")?.focus();
}

export function OneTimeSecretBox(props: OneTimeSecretBoxProps) {
  const {
    title,
    text = SECRET_TEXT,
    secret,
    copyLabel = `Copy ${title.toLowerCase()}`,
    onKept,
    onDone,
  } = props;
  const [kept, setKept] = useState<string | null>(null);
  const keep = () => {
    setKept(secret);
    onKept?.();
  };
  return (
    <div key={secret} ref={goTo} className="secret-box" role="alert">
      <OneTimeGuard isKept={kept === secret} />
      <strong>{title}</strong>
      <p>{text}</p>
      <div className="secret-row">
        <code dir="ltr" onCopy={() => hasMarked([secret]) && keep()}>
          {secret}
        </code>
        <CopyButton text={secret} label={copyLabel} onCopied={keep} />
      </div>
      <button type="button" className="button small" onClick={onDone}>
        I've saved it
      </button>
    </div>
  );
}
