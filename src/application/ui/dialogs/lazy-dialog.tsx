import type { ComponentType, ReactNode } from "react";
import { FailedState } from "../empty-state";
import { Coming } from "../keys/coming";
import { type LazyPiece, lazyPiece } from "../lazy-piece";
import { ModalDialog } from "./dialog";

interface DialogProps {
  onClose: () => void;
}

/** Those that nobody has loaded ahead yet. */
const unloaded: (() => Promise<void>)[] = [];

/** A dialog that is loaded when it first opens. When that fails, a dialog says so, which can be closed like any other. */
export function lazyDialog<Props extends DialogProps>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): LazyPiece<Props> {
  const dialog = lazyPiece(load, {
    loading: ({ onClose }) => <Coming onClose={onClose} />,
    failed: failedDialog,
  });
  unloaded.push(dialog.preload);
  return dialog;
}

export function failedDialog(retry: () => void, { onClose }: DialogProps): ReactNode {
  return (
    <ModalDialog title="Vantro" onClose={onClose}>
      <FailedState onRetry={retry} />
    </ModalDialog>
  );
}

/** For a page at rest: what it may open next is there before somebody waits for it, one after the other. */
export async function loadDialogsAhead(): Promise<void> {
  for (let load = unloaded.shift(); load; load = unloaded.shift()) {
    await new Promise((idle) => requestIdleCallback(idle));
    await load();
  }
}
