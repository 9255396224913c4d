/** A dialog that belongs to one piece of the screen: whatever asks for it there, one is open at a time. */
import { type ReactNode, useCallback, useState } from "react";

type DrawDialog = (onClose: () => void) => ReactNode;

export type ShowDialog = (draw: DrawDialog) => void;

interface OwnDialog {
  draw: DrawDialog;
  close: () => void;
}

export function useOwnDialog(): { show: ShowDialog; ui: ReactNode } {
  const [dialog, setDialog] = useState<OwnDialog | null>(null);
  const show = useCallback((draw: DrawDialog) => {
    // What was left while it was at work closes nothing but itself.
    const close = () => setDialog((open) => (open === next ? null : open));
    const next = { draw, close };
    setDialog(next);
  }, []);
  return { show, ui: dialog?.draw(dialog.close) ?? null };
}
