import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { later } from "../../application/preferences/workspace-prefs-sync";
import { ReminderTimePicker } from "../../application/reminders/reminder-time-picker";
import { useAppState, useEngine } from "../../application/state/engine-context";
import type { MessageDialogProps } from "./message-dialog";

/** A message that brings a reminder is saved with it. */
export default function ReminderDialog({ message, onClose }: MessageDialogProps) {
  const engine = useEngine();
  const { id: messageId, conversationId } = message;
  const saved = useAppState(({ nav }) =>
    nav[PERSONAL_WORKSPACE]?.saved?.find((item) => item.messageId === messageId),
  );
  const remind = (remindAt: number | null) => {
    onClose();
    void later(
      engine,
      saved
        ? { op: "remind", messageId, remindAt }
        : { op: "save", conversationId, messageId, savedAt: Date.now(), remindAt },
    );
  };
  return (
    <ReminderTimePicker
      title="Remind me about this message"
      current={saved?.remindAt ?? null}
      onPick={remind}
      onClear={() => remind(null)}
      onClose={onClose}
    />
  );
}
