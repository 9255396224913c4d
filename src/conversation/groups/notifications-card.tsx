/** How loudly a conversation calls the user, and the way out of a group. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import type { NotifyLevel } from "../../../contract/conversations/workspace-prefs";
import { forgetConversation } from "../../application/engine/conversations";
import { navigateTo } from "../../application/navigation/routes";
import { workspaceIdFor } from "../../application/preferences/arrangement";
import { levelsFor } from "../../application/preferences/notify-levels";
import { arrange } from "../../application/preferences/workspace-prefs-sync";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { removeFromConversation } from "../../community/channels/groups-api";
import { ConfirmedButton } from "./confirmed-button";
import { SubjectCard } from "./subject-card";

const LEVELS: readonly { value: NotifyLevel; label: string }[] = [
  { value: "all", label: "All new messages" },
  { value: "mentions", label: "Mentions only" },
  { value: "none", label: "Off" },
];

const describeChange = describeWith("Couldn't change notifications");
const describeLeaving = describeWith("Couldn't leave.");

export function NotificationsCard({ conversation }: { conversation: Conversation }) {
  const engine = useEngine();
  const changing = useAction(describeChange);
  const leaving = useAction(describeLeaving);
  const { id: conversationId, categoryId, type } = conversation;
  const level = useAppState(({ nav }) =>
    effectiveNotifyLevel(nav[workspaceIdFor(conversation)], conversationId, categoryId),
  );
  const leave = async () => {
    await removeFromConversation(engine, conversationId, engine.device.userId);
    navigateTo({ section: "dms" }, true);
    forgetConversation(engine, conversationId);
  };
  return (
    <SubjectCard>
      <SelectField
        label="Notifications"
        hint="Applies on all your devices. A mention of you still notifies when they're off."
        value={level}
        options={LEVELS.filter((option) => levelsFor(conversation, level).includes(option.value))}
        onValue={(next) =>
          // With its category, or "all" would be taken for the category's own level and forgotten.
          void changing.run(() =>
            arrange(engine, conversationId, { op: "notify", conversationId, level: next, categoryId }),
          )
        }
      />
      <ErrorBanner text={changing.error ?? leaving.error} />
      {type === "GROUP" && (
        <ConfirmedButton
          label="Leave group"
          question="Leave this group?"
          confirm="Leave"
          action={leaving}
          onConfirm={leave}
        />
      )}
    </SubjectCard>
  );
}
