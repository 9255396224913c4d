/** Whether a bot can do its work as it is set up, and what came of it lately. */
import { CircleCheck, RefreshCw, TriangleAlert } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { formatFullDate } from "../../i18n/dates";
import { alertWatches } from "./alert-watches-api";
import { type BotDiagnostics, fetchBotDiagnostics } from "./official-bots-api";
import "./diagnostics-card.css";

/**
 * Fetches a report on one bot's saved setup and shows it: a list of checks that are ready or need
 * attention, and a folded list of recent events. The card does the fetching and the reloading, and
 * Findings only draws the report it is given. The check runs again when the bot or the community
 * changes, when the bot is saved, and when the number of followed channels changes. A button
 * repeats it by hand.
 */
interface DiagnosticsProps {
  orgId: string;
  botKey: string;
  /** When the bot was last changed: then it is checked again. */
  updatedAt: number | null;
}

/**
 * For bots other than alerts the cache gets null for a community, so no watches are asked for and
 * the count stays undefined.
 */
export function BotDiagnosticsCard({ orgId, botKey, updatedAt }: DiagnosticsProps) {
  const engine = useEngine();
  // What it follows is saved apart from the bot.
  const followed = useServed(alertWatches, botKey === "alerts" ? orgId : null).value?.watches.length;
  // The last two entries aren't used by the request. They are there to repeat it: adding a third
  // channel takes the count from 2 to 3 while updatedAt stays the same, and the report would
  // otherwise be out of date.
  const checked = useOnlineData(
    () => fetchBotDiagnostics(engine, orgId, botKey),
    [engine, orgId, botKey, updatedAt, followed],
  );
  // The banner shows an error only while there is an earlier report to stand above, as after a
  // failed reload. Without a report, the error is left to Loaded.
  return (
    <section aria-label="Bot health & event history">
      <h3>Health & event history</h3>
      <button
        type="button"
        className="button secondary small"
        disabled={checked.loading}
        onClick={checked.reload}
      >
        <RefreshCw size={14} aria-hidden /> Run configuration check
      </button>
      <p className="field-hint">
        Checks the saved configuration without posting a message. Event outcomes describe runtime handlers;
        they do not guarantee a message was posted. History keeps the latest 50 events without message
        contents.
      </p>
      <ErrorBanner text={checked.data && checked.error} />
      <Loaded from={checked} shape={<SkeletonRows count={2} of="people" />}>
        {(diagnostics) => <Findings {...diagnostics} />}
      </Loaded>
    </section>
  );
}

/**
 * The label of a check is its key in the list, so labels have to differ within one report. Any
 * event outcome other than "ok" reads as Failed. The number in the summary counts the events in
 * this report.
 */
function Findings({ checkedAt, checks, events }: BotDiagnostics) {
  return (
    <>
      <p className="field-hint">Checked {formatFullDate(checkedAt)}</p>
      <ul className="diagnostics-card-checks">
        {checks.map(({ label, ok, detail }) => (
          <li key={label} className={ok ? "ok" : "warn"}>
            {ok ? <CircleCheck size={18} aria-hidden /> : <TriangleAlert size={18} aria-hidden />}
            <span>
              <strong dir="auto">{label}</strong>
              <small dir="auto">{detail}</small>
            </span>
            <em>{ok ? "Ready" : "Needs attention"}</em>
          </li>
        ))}
      </ul>
      <details className="diagnostics-card-events">
        <summary>Recent event outcomes ({events.length})</summary>
        {events.length === 0 && <p className="faint">No runtime events recorded yet.</p>}
        <ul>
          {events.map(({ id, kind, outcome, at }) => (
            <li key={id}>
              <span>
                {kind} · {outcome === "ok" ? "Completed" : "Failed"}
              </span>
              <time>{formatFullDate(at)}</time>
            </li>
          ))}
        </ul>
      </details>
    </>
  );
}
