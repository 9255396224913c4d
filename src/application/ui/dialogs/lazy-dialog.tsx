import type { ComponentType } from "react";
import { FailedState } from "../empty-state";
import { type LazyPiece, lazyPiece } from "../lazy-piece";
import { ModalDialog } from "./dialog";
import { TypedAhead } from "./typed-ahead";

/** A dialog that is loaded when it first opens. When that fails, a dialog says so, which can be closed like any other. */
export function lazyDialog<Props extends { onClose: () => void }>(
  load: () => Promise<{ default: ComponentType<Props> }>,
): LazyPiece<Props> {
  return lazyPiece(load, {
    loading: <TypedAhead />,
    failed: (retry, { onClose }) => (
      <ModalDialog title="Vantro" onClose={onClose}>
        <FailedState onRetry={retry} />
      </ModalDialog>
    ),
  });
}
