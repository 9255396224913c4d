/** A dialog that belongs to one piece of the screen: whatever asks for it there, one is open at a time. */
import { type ReactNode, useCallback, useState } from "react";

type DrawDialog = (onClose: () => void) => ReactNode;

export type ShowDialog = (draw: DrawDialog) => void;

export function useOwnDialog(): { show: ShowDialog; ui: ReactNode } {
  const [dialog, setDialog] = useState<{ draw: DrawDialog } | null>(null);
  const close = useCallback(() => setDialog(null), []);
  const show = useCallback((draw: DrawDialog) => setDialog({ draw }), []);
  return { show, ui: dialog?.draw(close) ?? null };
}
