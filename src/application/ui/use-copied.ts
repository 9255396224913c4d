import { useEffect, useRef, useState } from "react";

const SHOWN_MS = 1500;

export interface Copied {
  /** What was copied a moment ago. */
  copied: string | null;
  /** False where the clipboard refuses. */
  copy: (text: string) => Promise<boolean>;
}

/** Copies texts, and knows for a moment which one, so that its button can say so. */
export function useCopied(): Copied {
  const [copied, setCopied] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async (text: string) => {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      return false;
    }
    setCopied(text);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(null), SHOWN_MS);
    return true;
  };
  return { copied, copy };
}
