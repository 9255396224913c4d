import { chosenCategoryLevel, communityNotifyLevel } from "../../../../contract/conversations/notify-rules";
import type { NotifyLevel } from "../../../../contract/conversations/workspace-prefs";
import { NOTIFY_LEVEL_CHOICES, NOTIFY_LEVEL_LABELS } from "../../../application/preferences/notify-levels";
import { changePreferences } from "../../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { ChoiceCards } from "../../../application/ui/forms/choice-cards";

interface CategoryNotificationsDialogProps {
  orgId: string;
  category: { id: string; name: string };
  onClose: () => void;
}

export function CategoryNotificationsDialog({ orgId, category, onClose }: CategoryNotificationsDialogProps) {
  const engine = useEngine();
  const prefs = useAppState(({ nav }) => nav[orgId]);
  const followed = NOTIFY_LEVEL_LABELS[communityNotifyLevel(prefs)].toLowerCase();
  const choose = (level: NotifyLevel | "follow") => {
    onClose();
    void changePreferences(engine, orgId, {
      op: "categoryNotify",
      categoryId: category.id,
      level: level === "follow" ? null : level,
    });
  };
  return (
    <ModalDialog title={`Notifications · ${category.name}`} onClose={onClose}>
      <ChoiceCards
        label={`${category.name} notifications`}
        choices={[{ id: "follow", label: `Follow the community (${followed})` }, ...NOTIFY_LEVEL_CHOICES]}
        chosen={chosenCategoryLevel(prefs, category.id) ?? "follow"}
        onChoose={choose}
      />
      <p className="muted">
        Channels in this category follow it, unless you gave a channel a level of its own.
      </p>
    </ModalDialog>
  );
}
