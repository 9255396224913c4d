/** How the service is doing, for those who look after it. */
import { CircleCheck, RefreshCw } from "lucide-react";
import type { ServiceHealth } from "../../../contract/service-health";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { fetchServiceHealth } from "./health-api";
import { formatUptime, healthSections } from "./health-texts";
import { Measures } from "./measures";
import "./health-page.css";

/**
 * Fetches the report through the signed-in engine and hands it to `Report` once it is there.
 * Refresh runs the same request again, and its button is disabled during a load, so that clicks
 * don't stack up requests.
 */
export default function HealthPage({ title }: { title: string }) {
  const engine = useEngine();
  const health = useOnlineData(() => fetchServiceHealth(engine), [engine]);
  // When a refresh fails while a report is on screen, the banner tells the error above it. Without
  // a report the banner gets no text, and `Loaded` has the error in what it is given.
  return (
    <PageFrame title={title}>
      <div>
        <button
          type="button"
          className="button secondary small"
          disabled={health.loading}
          onClick={health.reload}
        >
          <RefreshCw size={14} aria-hidden /> Refresh
        </button>
      </div>
      <ErrorBanner text={health.data && health.error} />
      <Loaded from={health}>{(report) => <Report report={report} />}</Loaded>
    </PageFrame>
  );
}

function Report({ report }: { report: ServiceHealth }) {
  const { version, uptimeSeconds, warnings } = report;
  // An empty list of warnings means just that the server's own measurements found nothing, which
  // is what the text says. The measures follow in either case. Warnings and section titles serve
  // as React keys, so within their lists they must differ.
  return (
    <>
      <Card title={`Vantro ${version} · up ${formatUptime(uptimeSeconds)}`}>
        {warnings.length === 0 ? (
          <p className="health-page-good">
            <CircleCheck size={16} aria-hidden /> No problems found in what the server measures.
          </p>
        ) : (
          <ul className="health-page-warnings">
            {warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
      </Card>
      {healthSections(report).map(({ title, pairs }) => (
        <Card key={title} title={title}>
          <Measures pairs={pairs} />
        </Card>
      ))}
    </>
  );
}
