/** The dialogs behind a post's ticket buttons. While one is missing, its buttons can't be pressed. */
import type { ComponentType } from "react";

interface TicketDialogProps {
  orgId: string;
  onClose: () => void;
}

export const OpenTicketDialog = null as ComponentType<TicketDialogProps & { panelId: string | null }> | null;

export const CloseTicketDialog = null as ComponentType<TicketDialogProps & { channelId: string }> | null;
