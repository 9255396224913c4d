import { useEffect, useRef, useState } from "react";
import { copyText } from "./clipboard";

const SHOWN_FOR_MS = 1500;

export interface Copied {
  /** What was copied a moment ago. */
  copied: string | null;
  /** False where the clipboard refuses. */
  copy: (text: string) => Promise<boolean>;
}

/** Copies texts, and knows for a moment which one, so that its button can say so. Null goes on saying it. */
export function useCopied(shownForMs: number | null = SHOWN_FOR_MS): Copied {
  const [copied, setCopied] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async (text: string) => {
    if (!(await copyText(text))) return false;
    setCopied(text);
    clearTimeout(timer.current);
    if (shownForMs !== null) timer.current = setTimeout(() => setCopied(null), shownForMs);
    return true;
  };
  return { copied, copy };
}
