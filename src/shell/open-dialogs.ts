/** The shell's dialogs that are open. What a key or a link opens comes to lie over the others, which keep what was written. */
import { useCallback, useMemo, useState } from "react";
import type { ShellDialog } from "../application/navigation/shell-dialogs";

export interface OpenDialog {
  id: number;
  dialog: ShellDialog;
}

/** Another dialog of the same kind turns into this one. */
function putOver(open: readonly OpenDialog[], dialog: ShellDialog): readonly OpenDialog[] {
  const top = open.at(-1);
  if (top?.dialog.kind === dialog.kind) return open.with(-1, { ...top, dialog });
  return [...open, { id: (top?.id ?? 0) + 1, dialog }];
}

export function useOpenDialogs() {
  const [open, setOpen] = useState<readonly OpenDialog[]>([]);
  const over = useCallback((dialog: ShellDialog) => setOpen((before) => putOver(before, dialog)), []);
  /** For the screens: what a dialog itself leads to takes its place. */
  const inPlace = useMemo(
    () => ({ open: (dialog: ShellDialog) => setOpen((before) => putOver(before.slice(0, -1), dialog)) }),
    [],
  );
  const close = (id: number) => setOpen((before) => before.filter((other) => other.id !== id));
  return { open, over, inPlace, close };
}
