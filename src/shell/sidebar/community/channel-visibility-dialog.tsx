import { changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { Card } from "../../../application/ui/settings/settings-card";
import { ArchivedChannels } from "../../../community/channels/archived-channels";
import {
  buildChannelTree,
  getCommunityCategories,
  listCommunityChannelRows,
} from "../../../community/channels/channel-tree";

interface ChannelVisibilityDialogProps {
  orgId: string;
  onClose: () => void;
}

/** Which channels stand in the user's own list. */
export function ChannelVisibilityDialog({ orgId, onClose }: ChannelVisibilityDialogProps) {
  const engine = useEngine();
  const groups = useAppState(
    (state) =>
      buildChannelTree(listCommunityChannelRows(state, orgId), getCommunityCategories(state, orgId), false),
    (one, other) => keepUnchanged(one, other) === one,
  );
  const hidden = useAppState(({ nav }) => nav[orgId]?.hidden) ?? [];
  const setHidden = (conversationId: string, next: boolean) =>
    void changePreferences(engine, orgId, { op: "hide", conversationId, hidden: next });
  return (
    <ModalDialog title="Browse channels" wide onClose={onClose}>
      <p className="muted">
        Choose which channels appear in your list. Hidden channels stay joined, and come back while they
        mention you. Only you see this.
      </p>
      {hidden.length > 0 && (
        <button
          type="button"
          className="button secondary small"
          onClick={() => {
            for (const id of hidden) setHidden(id, false);
          }}
        >
          Show all
        </button>
      )}
      {groups.map(({ key, title, channels }) => (
        <section key={key}>
          <h3 className="group-heading">{title ?? "Channels"}</h3>
          <Card>
            {channels.map(({ id, name, voice }) => (
              <SwitchSetting
                key={id}
                title={voice ? name : `#${name}`}
                label={`Show ${name}`}
                on={!hidden.includes(id)}
                onChange={(isShown) => setHidden(id, !isShown)}
              />
            ))}
          </Card>
        </section>
      ))}
      <ArchivedChannels orgId={orgId} />
    </ModalDialog>
  );
}
