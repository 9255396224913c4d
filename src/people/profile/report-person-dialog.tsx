/*
 * Fills in the general report dialog for one person. The target carries their id, their name and
 * the communities picked from the app state, and choosing to block there starts blockFromAfar,
 * whose end isn't awaited here.
 */
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import ReportDialog from "../../community/moderation/report-dialog";
import { blockFromAfar } from "../blocking";
import { invitableCommunities } from "../connections";

interface ReportPersonDialogProps {
  person: { id: string; name: string };
  onClose: () => void;
}

/** To the moderators of one of the user's communities, or to the service's own team. */
export default function ReportPersonDialog({ person, onClose }: ReportPersonDialogProps) {
  const engine = useEngine();
  // Compared entry by entry, so a newly built list with the same communities in it doesn't draw
  // the dialog again.
  const communities = useAppState(({ orgs }) => invitableCommunities(orgs), shallowEqual);
  const { id: userId, name } = person;
  return (
    <ReportDialog
      target={{ kind: "person", userId, name, communities }}
      onBlock={() => void blockFromAfar(engine, userId)}
      onClose={onClose}
    />
  );
}
