/*
 * Lists the user's bug reports in a settings card, with a button that opens the dialog for a new
 * one. The exported component mounts the inner one only if the server has the feature, so the list
 * isn't asked for otherwise. Once a report is sent, the dialog calls back here, which reloads the
 * list and shows a notice.
 */
import { Bug } from "lucide-react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo } from "../../i18n/dates";
import { type BugReport, bugReports } from "./account-settings-api";
import { BugReportDialog } from "./bug-report-dialog";
import "./bug-reports-card.css";

/**
 * A status without an entry here is shown as the raw text the server gave, so a new status still
 * displays.
 */
const BUG_STATUS_LABELS = new Map([
  ["open", "Open"],
  ["confirmed", "Confirmed"],
  ["fixed", "Fixed"],
  ["not_a_bug", "Not a bug"],
  ["duplicate", "Duplicate"],
]);
/** What the badge is for. */
const FOUND = ["confirmed", "fixed"];

/**
 * Split in two so that the hooks of `BugReports` run unconditionally once it is mounted.
 */
export function BugReportsCard() {
  return useServerFeature("bug-reports") && <BugReports />;
}

function BugReports() {
  const engine = useEngine();
  const loaded = useOnlineData(() => bugReports(engine), [engine]);
  const { show, ui } = useOwnDialog();
  // Passed to the dialog as `onSent`, which it calls after it has closed itself.
  const finish = () => {
    loaded.reload();
    engine.notice("info", "Thanks! Your bug report was sent.");
  };
  return (
    <Card
      title="Bug hunting"
      sub="Found something broken, or a way to do something you shouldn't? Report it: when we confirm it, you get the Bug Hunter badge."
      actions={
        <button
          type="button"
          className="button secondary small"
          onClick={() => show((onClose) => <BugReportDialog onClose={onClose} onSent={finish} />)}
        >
          <Bug size={16} aria-hidden />
          Report a bug
        </button>
      }
    >
      <Loaded from={loaded}>
        {({ reports, bugHunter }) => (
          <>
            {bugHunter && <span className="tag live bug-reports-card-hunter">🐞 Bug Hunter</span>}
            {reports.length === 0 ? (
              <p className="faint">No bug reports yet.</p>
            ) : (
              <section aria-label="Your bug reports">
                <SettingList>
                  {reports.map((report) => (
                    <Report key={report.id} {...report} />
                  ))}
                </SettingList>
              </section>
            )}
          </>
        )}
      </Loaded>
      {ui}
    </Card>
  );
}

/**
 * An absent or empty staff note is filtered out before the join, so the hint is then the time
 * alone, without a trailing dot. Only the statuses in `FOUND` get the highlighted tag; the others
 * keep the plain one.
 */
function Report({ summary, createdAt, staffNote, status }: BugReport) {
  const hint = [formatTimeAgo(createdAt), staffNote].filter(Boolean).join(" · ");
  return (
    <Setting title={summary} hint={hint}>
      <span className={FOUND.includes(status) ? "tag live" : "tag"}>
        {BUG_STATUS_LABELS.get(status) ?? status}
      </span>
    </Setting>
  );
}
