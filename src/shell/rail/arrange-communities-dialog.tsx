/** The same moves as by hand in the rail, for the keyboard. */
import { ArrowDown, ArrowUp } from "lucide-react";
import { orderCommunitiesForRail } from "../../application/lists/conversation-lists";
import { PERSONAL_WORKSPACE } from "../../application/preferences/workspace-prefs";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialog";
import { CommunityAvatar } from "../../application/ui/user-photos";
import { moveByOffset } from "../../community/channels/channel-tree";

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
            <button
              type="button"
              className="icon-button"
              aria-label={`Move ${name} up`}
              disabled={place === 0}
              onClick={() => move(id, -1)}
            >
              <ArrowUp size={16} aria-hidden />
            </button>
            <button
              type="button"
              className="icon-button"
              aria-label={`Move ${name} down`}
              disabled={place === orgs.length - 1}
              onClick={() => move(id, 1)}
            >
              <ArrowDown size={16} aria-hidden />
            </button>
          </li>
        ))}
      </ol>
    </ModalDialog>
  );
}
