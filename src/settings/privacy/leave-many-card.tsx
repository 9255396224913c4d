/*
 * Offers the dialog for leaving several communities, on servers that have the feature.
 */
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Card } from "../../application/ui/settings/settings-card";
import { LeaveManyDialog } from "./leave-many-dialog";

export function LeaveManyCard() {
  // The check stands in its own component, so that LeaveMany and its hooks run only with the
  // feature on. Without it, false renders nothing.
  return useServerFeature("leave-many") && <LeaveMany />;
}

function LeaveMany() {
  const hasCommunities = useAppState(({ orgs }) => orgs.length > 0);
  // The opened dialog comes back as ui and has to be rendered, which the card does in its body.
  const { show, ui } = useOwnDialog();
  return (
    <Card
      title="Leave several communities at once"
      sub="Pick the ones to leave. Communities you own stay; hand them over first if you want to leave them."
      actions={
        <button
          type="button"
          className="button secondary small"
          disabled={!hasCommunities}
          onClick={() => show((onClose) => <LeaveManyDialog onClose={onClose} />)}
        >
          Choose…
        </button>
      }
    >
      {ui}
    </Card>
  );
}
