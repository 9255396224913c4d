/** Everything that can be done with one message. */
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { AnchoredMenu, type MenuGroup } from "../../application/ui/menus/menu";
import type { MenuPoint } from "../../application/ui/menus/place-menu";
import { useReactionRoleEntries } from "../../bots/reaction-roles/reaction-role-entries";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";
import { useAnswerEntries } from "./answering";
import { useDeleteEntries, useEditEntries, usePinEntries } from "./changing";
import { buildContextMenuEntries, type ContextTarget } from "./context-target";
import { useInfoEntries, useTranslateEntries } from "./explaining";
import { useCopyIdEntries, useCopyLinkEntries, useCopyTextEntries, useForwardEntries } from "./handing-on";
import { useQuickReactionEntries, useReactorEntries } from "./reacting";
import { useReportEntries } from "./reporting";
import { useSaveEntries } from "./saving";

export interface MenuRequest {
  anchor: HTMLElement;
  point: MenuPoint | null;
  /** Opened on the message itself, away from the tools that stand beside it. */
  fromRow: boolean;
  target: ContextTarget | null;
}

interface MessageMenuProps {
  message: LocalMessage;
  request: MenuRequest;
  show: ShowMessageDialog;
  onClose: () => void;
}

export function MessageMenu({ message, request, show, onClose }: MessageMenuProps) {
  const engine = useEngine();
  const { anchor, point, fromRow, target } = request;
  const reactions = useQuickReactionEntries(message, anchor, onClose);
  const answers = useAnswerEntries(message);
  const entries: MenuGroup = [
    target !== null && buildContextMenuEntries(target, engine, message.attachments),
    "separator",
    fromRow && [reactions, "separator", answers],
    "separator",
    useReactorEntries(message, show),
    useEditEntries(message),
    usePinEntries(message),
    useReactionRoleEntries(message, show),
    useSaveEntries(message, show),
    useForwardEntries(message, show),
    useCopyTextEntries(message),
    useTranslateEntries(message, show),
    useCopyLinkEntries(message),
    useInfoEntries(message, show),
    useCopyIdEntries(message),
    "separator",
    useReportEntries(message, show),
    "separator",
    useDeleteEntries(message, show),
  ];
  return (
    <AnchoredMenu menu={{ anchor, point, close: onClose }} label="Message" entries={entries} align="end" />
  );
}
