import { MessageSquareText } from "lucide-react";
import type { LocalMessage } from "../../application/messages/local-message";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { ReplyArrow } from "../message/arrows";
import { useMessagePlace } from "../message/message-place";
import { isAnswerable } from "../message/text-message";

export function useAnswerEntries(message: LocalMessage): MenuGroup {
  const text = useText();
  const { reply, openThread, rights } = useMessagePlace();
  if (!isAnswerable(message)) return [];
  return [
    reply !== null &&
      rights.postNow && { label: text("msg_reply"), icon: ReplyArrow, onSelect: () => reply(message) },
    openThread !== null &&
      rights.startThreads &&
      message.threadRootId === null && {
        label: text("msg_reply_thread"),
        icon: MessageSquareText,
        onSelect: () => openThread(message),
      },
  ];
}
