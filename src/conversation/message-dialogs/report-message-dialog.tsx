import { useAppState, useEngine } from "../../application/state/engine-context";
import ReportDialog from "../../community/moderation/report-dialog";
import { blockFromAfar } from "../../people/blocking";
import type { MessageDialogProps } from "./message-dialog";

export default function ReportMessageDialog({ message, onClose }: MessageDialogProps) {
  const engine = useEngine();
  const conversation = useAppState(({ conversations }) => conversations[message.conversationId]);
  const orgName = useAppState(({ orgs }) => orgs.find(({ id }) => id === conversation?.orgId)?.name ?? null);
  if (!conversation) return null;
  return (
    <ReportDialog
      target={{ kind: "message", message, conversation, orgName }}
      onBlock={() => void blockFromAfar(engine, message.senderUserId)}
      onClose={onClose}
    />
  );
}
