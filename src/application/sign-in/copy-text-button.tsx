import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { useText } from "../../i18n/text";

interface CopyTextButtonProps {
  value: string;
  /** After this time it offers to copy again; without one it goes on saying that the value was copied. */
  confirmFor?: number;
}

export function CopyTextButton({ value, confirmFor }: CopyTextButtonProps) {
  const text = useText();
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied || confirmFor === undefined) return;
    const timer = setTimeout(() => setCopied(false), confirmFor);
    return () => clearTimeout(timer);
  }, [copied, confirmFor]);

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(value);
      setCopied(true);
    } catch {
      // The button goes on offering to copy: nothing was copied.
    }
  };
  const Icon = copied ? Check : Copy;
  return (
    <button type="button" className="button secondary small" onClick={copy}>
      <Icon size={14} aria-hidden />
      {text(copied ? "common_copied" : "common_copy")}
    </button>
  );
}
