/** Keeping a message for later, with or without a reminder. */
import { AlarmClock, Bookmark, BookmarkX } from "lucide-react";
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import type { LocalMessage } from "../../application/messages/local-message";
import { later } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { isAnswerable } from "../message/text-message";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";

const ReminderDialog = lazyDialog(() => import("../message-dialogs/reminder-dialog"));

export function useSaveEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const engine = useEngine();
  const text = useText();
  const isOffered = useServerFeature("saved-items");
  const { id: messageId, conversationId } = message;
  const saved = useAppState(({ nav }) =>
    nav[PERSONAL_WORKSPACE]?.saved?.find((item) => item.messageId === messageId),
  );
  if (!isOffered || !isAnswerable(message)) return [];
  const save = () =>
    void later(engine, { op: "save", conversationId, messageId, savedAt: Date.now(), remindAt: null });
  const forget = () => void later(engine, { op: "unsave", messageId });
  return [
    saved
      ? { label: text("msg_remove_later"), icon: BookmarkX, onSelect: forget }
      : { label: text("msg_save_later"), icon: Bookmark, onSelect: save },
    {
      label: text(saved?.remindAt ? "msg_change_reminder" : "msg_remind"),
      icon: AlarmClock,
      onSelect: () => show(ReminderDialog),
    },
  ];
}
