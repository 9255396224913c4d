/** How far an own message has come. */
import { Check, CheckCheck, CircleAlert, Clock, type LucideIcon, TriangleAlert } from "lucide-react";
import { retryMessage } from "../../application/engine/messages/compose";
import type { LocalMessage, MessageStatus as Status } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { useMessagePlace } from "./message-place";

const MARKS: Readonly<Partial<Record<Status, { icon: LucideIcon; label: string }>>> = {
  SENDING: { icon: Clock, label: "Sending" },
  SENT: { icon: Check, label: "Sent" },
  DELIVERED: { icon: CheckCheck, label: "Delivered" },
  READ: { icon: CheckCheck, label: "Read" },
};

/** Stands at the end of the words. */
export function MessageStatus({ message }: { message: LocalMessage }) {
  const { outgoing, status, readBy } = message;
  const mark = outgoing ? MARKS[status] : undefined;
  if (!mark) return null;
  const isRead = status === "READ";
  return (
    <span
      className={isRead ? "message-status read" : "message-status"}
      role="img"
      aria-label={mark.label}
      title={isRead && readBy.length > 0 ? `Read by ${readBy.length}` : mark.label}
    >
      <mark.icon size={14} aria-hidden />
    </span>
  );
}

/** Why an own message isn't on its way, and what can be done about it. */
export function MessageProblem({ message }: { message: LocalMessage }) {
  const engine = useEngine();
  const { review } = useMessagePlace();
  const { id, outgoing, status, errorText } = message;
  if (!outgoing) return null;
  if (status === "FAILED") {
    return (
      <p className="message-problem">
        <CircleAlert size={14} aria-hidden />
        <span>{errorText || "Not sent"} ·</span>
        <button type="button" className="link-button" onClick={() => void retryMessage(engine, id)}>
          Retry
        </button>
      </p>
    );
  }
  if (status !== "HELD") return null;
  return (
    <p className="message-problem held">
      <TriangleAlert size={14} aria-hidden />
      <span>Paused: a security key changed ·</span>
      <button type="button" className="link-button" onClick={review}>
        Review
      </button>
    </p>
  );
}
