/** The same moves as by hand in the rail, for the keyboard. */
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { orderCommunitiesForRail } from "../../application/lists/conversation-lists";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { MoveButtons } from "../../application/ui/lists/move-buttons";
import { moveByOffset } from "../../application/ui/lists/moving";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";

export default function ArrangeCommunitiesDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const orgs = useAppState(orderCommunitiesForRail, shallowEqual);
  const ids = orgs.map(({ id }) => id);
  const move = (id: string, offset: number) => {
    const orgIds = moveByOffset(ids, id, offset);
    void changePreferences(engine, PERSONAL_WORKSPACE, { op: "railOrder", orgIds });
  };
  return (
    <ModalDialog title="Arrange communities" onClose={onClose}>
      <p className="muted">The order of your communities on the left, on every device.</p>
      <ol className="plain-list">
        {orgs.map(({ id, name, photoRev }, place) => (
          <li key={id} className="rail-arranged">
            <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={30} />
            <span className="list-row-name" dir="auto">
              {name}
            </span>
            <MoveButtons
              names={[`Move ${name} up`, `Move ${name} down`]}
              place={place}
              count={orgs.length}
              onMove={(offset) => move(id, offset)}
            />
          </li>
        ))}
      </ol>
    </ModalDialog>
  );
}
