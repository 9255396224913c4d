/** The lines between messages: where a day begins, and where the unread ones do. */
import { useEffect, useState } from "react";
import { formatDayLabel } from "../../i18n/dates";
import { useText } from "../../i18n/text";

export function DayLine({ time }: { time: number }) {
  useText();
  const now = useToday();
  const label = formatDayLabel(time, now);
  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> can't hold words
    <div className="message-list-line" role="separator" aria-label={label}>
      <span>{label}</span>
    </div>
  );
}

export function UnreadLine() {
  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> can't hold words
    <div className="message-list-line unread" role="separator" aria-label="New messages">
      <span>New messages</span>
    </div>
  );
}

/** At midnight, "Today" becomes "Yesterday". */
function useToday(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const midnight = new Date(now).setHours(24, 0, 0, 0);
    const timer = setTimeout(() => setNow(Date.now()), midnight - Date.now());
    return () => clearTimeout(timer);
  }, [now]);
  return now;
}
