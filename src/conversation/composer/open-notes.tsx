/** The lines over the text field: why the last message was refused, and how slow mode stands. */
import { Info, Timer, X } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { clearComposerNotice } from "../../application/engine/messages/composer-notice";
import { slowModeLabel, slowModeWaitText } from "../../community/channels/waits";
import { useNowUntil } from "./use-now";

export function ComposerNote({ conversationId, note }: { conversationId: string; note: { text: string } }) {
  return (
    <div className="composer-note" role="status">
      <Info size={16} aria-hidden />
      <p>{note.text}</p>
      <button
        type="button"
        className="icon-button"
        aria-label="Close the note"
        onClick={() => clearComposerNotice(conversationId)}
      >
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}

interface SlowModeLineProps {
  conversation: Conversation;
  /** When the user last sent something from here; 0 for not yet. */
  lastSentAt: number;
}

export function SlowModeLine({ conversation, lastSentAt }: SlowModeLineProps) {
  const { slowmodeSec, nextPostAt } = conversation;
  const next = Math.max(nextPostAt ?? 0, lastSentAt && lastSentAt + slowmodeSec * 1000);
  const now = useNowUntil(next);
  const text =
    next > now
      ? `Slowmode · you can send again in ${slowModeWaitText(next, now)}. Messages you send now go out then.`
      : `Slowmode is on: one message every ${slowModeLabel(slowmodeSec)}.`;
  return (
    <p className="composer-note">
      <Timer size={16} aria-hidden />
      {text}
    </p>
  );
}

export function hasSlowMode({ type, slowmodeSec, slowmodeExempt }: Conversation): boolean {
  return type === "CHANNEL" && slowmodeSec > 0 && !slowmodeExempt;
}
