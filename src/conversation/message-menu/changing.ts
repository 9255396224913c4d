/** What changes a message for everybody in its conversation. */
import { Pencil, Pin, PinOff, Trash2 } from "lucide-react";
import { setPinned } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { useMessagePlace } from "../message/message-place";
import { isAnswerable, isTextMessage, takesWords } from "../message/text-message";
import { DeleteDialog } from "../message-dialogs/delete-dialog";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

export function useEditEntries(message: LocalMessage): MenuGroup {
  const text = useText();
  const { rights, edit } = useMessagePlace();
  return [
    takesWords(message) &&
      message.outgoing &&
      rights.postNow && { label: text("msg_edit"), icon: Pencil, onSelect: () => edit(message.id) },
  ];
}

export function usePinEntries(message: LocalMessage): MenuGroup {
  const engine = useEngine();
  const text = useText();
  const { moderate } = useMessagePlace().rights;
  const { pinned } = message;
  return [
    isAnswerable(message) &&
      moderate && {
        label: text(pinned ? "msg_unpin" : "msg_pin"),
        icon: pinned ? PinOff : Pin,
        onSelect: () => void setPinned(engine, message, !pinned, moderate),
      },
  ];
}

/** One's own, and in communities also those of others for who keeps order there. */
export function useDeleteEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  const { orgId, rights } = useMessagePlace();
  const mayModerate = rights.moderate || (message.threadRootId !== null && rights.moderateThreads);
  const hasFailed = message.status === "FAILED";
  const isOffered = message.outgoing
    ? (rights.post || hasFailed) && !message.deleted
    : isTextMessage(message) && orgId !== null && mayModerate;
  return [
    isOffered && {
      label: text(hasFailed ? "msg_delete" : "msg_delete_all"),
      icon: Trash2,
      danger: true,
      onSelect: () => show(DeleteDialog),
    },
  ];
}
