/** What a message says in another language, and what became of one's own. */
import { Info, Languages } from "lucide-react";
import type { LocalMessage } from "../../application/messages/local-message";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { isTextMessage } from "../message/text-message";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

const TranslateDialog = lazyDialog(() => import("../message-dialogs/translate-dialog"));
const MessageInfoDialog = lazyDialog(() => import("../message-dialogs/message-info-dialog"));

export function useTranslateEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  return [
    isTextMessage(message) &&
      !message.outgoing &&
      message.text !== "" && {
        label: text("msg_translate"),
        icon: Languages,
        onSelect: () => show(TranslateDialog),
      },
  ];
}

export function useInfoEntries({ outgoing }: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  return [outgoing && { label: text("msg_info"), icon: Info, onSelect: () => show(MessageInfoDialog) }];
}
