import { Download } from "lucide-react";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { offerFile } from "../../application/ui/offer-file";
import { Card } from "../../application/ui/settings/settings-card";
import { buildDataExport } from "./data-export";

const describeFailure = describeWith("Couldn't build the file. Try again.");

export function DownloadDataCard() {
  const engine = useEngine();
  const action = useAction(describeFailure);
  const download = () =>
    action.run(async () => {
      const now = new Date();
      offerFile(await buildDataExport(engine, now), `vantro-data-${now.toISOString().slice(0, 10)}.json`);
    });
  return (
    <Card
      title="Download your data"
      sub="Your account, profile, communities, conversations and the messages loaded on this page, as one JSON file."
      actions={
        <button type="button" className="button secondary small" disabled={action.busy} onClick={download}>
          <Download size={16} aria-hidden />
          {action.busy ? "Preparing…" : "Download"}
        </button>
      }
    >
      <ErrorBanner text={action.error} />
    </Card>
  );
}
