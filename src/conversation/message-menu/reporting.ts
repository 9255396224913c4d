import { Flag } from "lucide-react";
import type { LocalMessage } from "../../application/messages/local-message";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { isTextMessage } from "../message/text-message";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

const ReportMessageDialog = lazyDialog(() => import("../message-dialogs/report-message-dialog"));

export function useReportEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const text = useText();
  const isOffered = useServerFeature("reports");
  const isKnown = useAppState(({ conversations }) => message.conversationId in conversations);
  return [
    isOffered &&
      isKnown &&
      !message.outgoing &&
      isTextMessage(message) && {
        label: text("msg_report"),
        icon: Flag,
        danger: true,
        onSelect: () => show(ReportMessageDialog),
      },
  ];
}
