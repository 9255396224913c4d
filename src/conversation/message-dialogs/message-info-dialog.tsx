import { useAppState } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { formatClockTime, formatDayLabel } from "../../i18n/dates";
import type { MessageDialogProps } from "./message-dialog";
import "./message-dialogs.css";

const STATUS_LABELS: Readonly<Record<string, string>> = {
  SENDING: "Sending",
  SENT: "Sent",
  DELIVERED: "Delivered",
  READ: "Read",
  FAILED: "Not sent",
  RECEIVED: "Received",
  HELD: "Held",
};

/** What became of a message of the user's own. */
export default function MessageInfoDialog({ message, onClose }: MessageDialogProps) {
  const { status, sentAt, serverTs, deliveredTo, readBy, conversationId } = message;
  const users = useAppState((state) => state.users);
  const isChannel = useAppState(({ conversations }) => conversations[conversationId]?.type === "CHANNEL");
  const people = (ids: readonly string[]) => {
    if (ids.length === 0) return isChannel ? "Receipts aren't collected in channels" : "Not yet";
    return ids.map((id) => users[id]?.displayName ?? "Someone").join(", ");
  };
  const facts: [string, string][] = [
    ["Status", STATUS_LABELS[status] ?? status],
    ["Sent", `${formatClockTime(sentAt)} · ${formatDayLabel(sentAt)}`],
  ];
  if (serverTs !== null) facts.push(["Accepted by relay", formatClockTime(serverTs)]);
  facts.push(
    ["Delivered to", people(deliveredTo)],
    ["Read by", people(readBy)],
    ["Encryption", "Kept on Vantro's servers, on all your devices"],
  );
  return (
    <ModalDialog title="Message info" onClose={onClose}>
      <dl className="message-dialogs-facts">
        {facts.map(([term, value]) => (
          <div key={term}>
            <dt>{term}</dt>
            <dd dir="auto">{value}</dd>
          </div>
        ))}
      </dl>
    </ModalDialog>
  );
}
