import type { ComponentType } from "react";
import type { LocalMessage } from "../../application/messages/local-message";

export interface MessageDialogProps {
  /** The newest record of it. */
  message: LocalMessage;
  onClose: () => void;
}

/** Opens a dialog about a message from its menu or its tools, which are gone by then. */
export type ShowMessageDialog = (Dialog: ComponentType<MessageDialogProps>) => void;
