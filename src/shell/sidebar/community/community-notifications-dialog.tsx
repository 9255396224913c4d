import { everyoneMentionsAllowed } from "../../../../contract/conversations/workspace-prefs";
import { NOTIFY_LEVEL_CHOICES, NOTIFY_LEVEL_LABELS } from "../../../application/preferences/notify-levels";
import { changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { ChoiceCards } from "../../../application/ui/forms/choice-cards";
import { SwitchSetting } from "../../../application/ui/settings/setting";

interface CommunityNotificationsDialogProps {
  orgId: string;
  name: string;
  onClose: () => void;
}

export function CommunityNotificationsDialog({ orgId, name, onClose }: CommunityNotificationsDialogProps) {
  const engine = useEngine();
  const prefs = useAppState(({ nav }) => nav[orgId]);
  const conversations = useAppState((state) => state.conversations);
  const own = Object.entries(prefs?.notify ?? {}).flatMap(([id, level]) => {
    const conversation = conversations[id];
    return conversation ? { id, level, title: `#${conversation.name || "channel"}` } : [];
  });
  return (
    <ModalDialog title={`Notifications · ${name}`} onClose={onClose}>
      <ChoiceCards
        label="Community notifications"
        choices={NOTIFY_LEVEL_CHOICES}
        chosen={prefs?.community?.level ?? "all"}
        onChoose={(level) => void changePreferences(engine, orgId, { op: "community", level })}
      />
      <SwitchSetting
        title="Ignore @everyone"
        hint="@everyone in this community counts as an ordinary message: no mention badge or mention notification."
        on={!everyoneMentionsAllowed(prefs)}
        onChange={(suppressEveryone) =>
          void changePreferences(engine, orgId, { op: "community", suppressEveryone })
        }
      />
      <section aria-label="Channels with their own level">
        <h3 className="field-label">Channels with their own level</h3>
        {own.length === 0 && <p className="muted">None. Set one from a channel's menu.</p>}
        <ul className="plain-list">
          {own.map(({ id, level, title }) => (
            <li key={id} className="channel-panel-own-level">
              <span className="list-row-name" dir="auto">
                {title}
              </span>
              <small className="muted">{NOTIFY_LEVEL_LABELS[level]}</small>
              <button
                type="button"
                className="button secondary small"
                aria-label={`${title} follows the community again`}
                onClick={() =>
                  void changePreferences(engine, orgId, { op: "notifyReset", conversationId: id })
                }
              >
                Follow community
              </button>
            </li>
          ))}
        </ul>
      </section>
    </ModalDialog>
  );
}
