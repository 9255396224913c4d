/** The dialogs that a message opens. An area that has one adds its row here, and the menu offers it from then on. */
import type { ComponentType, ReactNode } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { lazyDialog } from "../../application/ui/lazy-dialog";
import { DeleteDialog } from "./delete-dialog";
import { ReactionsDialog } from "./reactions-dialog";

export interface MessageDialogProps {
  message: LocalMessage;
  onClose: () => void;
}

/** "translate" hands its result to the message's place. */
export type MessageDialogKind =
  "reactions" | "delete" | "forward" | "reminder" | "translate" | "info" | "report";

const DIALOGS: Readonly<Partial<Record<MessageDialogKind, ComponentType<MessageDialogProps>>>> = {
  reactions: ReactionsDialog,
  delete: DeleteDialog,
  forward: lazyDialog(() => import("../message-dialogs/forward-dialog")),
  reminder: lazyDialog(() => import("../message-dialogs/reminder-dialog")),
  translate: lazyDialog(() => import("../message-dialogs/translate-dialog")),
  info: lazyDialog(() => import("../message-dialogs/message-info-dialog")),
};

export function hasMessageDialog(kind: MessageDialogKind): boolean {
  return kind in DIALOGS;
}

export function drawMessageDialog(kind: MessageDialogKind, props: MessageDialogProps): ReactNode {
  const Dialog = DIALOGS[kind];
  return Dialog && <Dialog {...props} />;
}
