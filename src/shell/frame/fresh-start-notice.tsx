/** Somebody has asked to replace the account's keys. Whoever has this computer may not be them. */
import { KeyRound, X } from "lucide-react";
import { useState } from "react";
import { navigateTo } from "../../application/navigation/routes";
import { useAppState } from "../../application/state/engine-context";
import { formatEnd } from "../../i18n/dates";
import { useText } from "../../i18n/text";

export function FreshStartNotice() {
  const text = useText();
  const from = useAppState(({ me }) => me?.freshStartFrom ?? null);
  const [dismissed, setDismissed] = useState<number | null>(null);
  if (from === null || from === dismissed) return null;
  return (
    <div className="news-line-item notice-stack-item" role="alert">
      <KeyRound size={16} aria-hidden />
      <span>{text("afresh_notice", { time: formatEnd(from) })}</span>
      <button
        type="button"
        className="button secondary small"
        onClick={() => navigateTo({ section: "settings", settingsPage: "account" })}
      >
        {text("afresh_new_password")}
      </button>
      <button type="button" className="icon-button" aria-label="Dismiss" onClick={() => setDismissed(from)}>
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}
