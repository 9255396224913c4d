/** The lines between messages: where a day begins, and where the unread ones do. */
import { useToday } from "../../application/ui/today";
import { formatDayLabel } from "../../i18n/dates";
import { useText } from "../../i18n/text";

export function DayLine({ time }: { time: number }) {
  useText();
  return <Line className="message-list-line" label={formatDayLabel(time, useToday())} />;
}

export function UnreadLine() {
  return <Line className="message-list-line unread" label="New messages" />;
}

function Line({ className, label }: { className: string; label: string }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> can't hold words
    <div className={className} role="separator" aria-label={label} aria-live="off">
      <span>{label}</span>
    </div>
  );
}
