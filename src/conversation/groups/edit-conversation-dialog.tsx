/** Changes what a group or a channel is called, and what a channel is about. */
import { useId, useState } from "react";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { GROUP_LIMITS } from "../../../contract/conversations/group-limits";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { FormField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { updateChannel } from "../../community/channels/channels-api";
import "./edit-conversation-dialog.css";

const describe = describeWith("Couldn't save the changes.");

interface EditConversationDialogProps {
  conversation: Conversation;
  /** Begins with what the channel is about. */
  isDescribing?: boolean;
  onClose: () => void;
}

/** Names that were given elsewhere may be longer. */
function lengthProblem(name: string): string | null {
  if (!name) return "Give it a name.";
  return name.length > GROUP_LIMITS.name ? `Names are at most ${GROUP_LIMITS.name} characters.` : null;
}

export function EditConversationDialog({ conversation, isDescribing, onClose }: EditConversationDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const topicId = useId();
  const before = { name: conversation.name ?? "", topic: conversation.topic };
  const [typedName, setName] = useState(before.name);
  const [typedTopic, setTopic] = useState(before.topic ?? "");
  const isChannel = conversation.type === "CHANNEL";
  const name = typedName.trim();
  const topic = typedTopic.trim() || null;
  const problem = lengthProblem(name);
  const isChanged = name !== before.name || (isChannel && topic !== before.topic);
  const canSave = problem === null && isChanged;

  const save = async () => {
    await updateChannel(engine, conversation.id, isChannel ? { name, topic } : { name });
    onClose();
  };
  return (
    <FormDialog
      title={isChannel ? "Edit channel" : "Edit group"}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: !canSave }}
      action={action}
      onSubmit={() => canSave && void action.run(save)}
      onClose={onClose}
    >
      <NameField
        label="Name"
        hint={typedName === before.name ? undefined : (problem ?? undefined)}
        value={typedName}
        onValue={setName}
        maxLength={GROUP_LIMITS.name}
        autoComplete="off"
        data-autofocus={!isDescribing || undefined}
      />
      {isChannel && (
        <FormField
          id={topicId}
          label="Topic"
          hint="Shown under the channel's name. Everyone in the community who can see the channel sees it."
        >
          <textarea
            id={topicId}
            className="input edit-conversation-dialog-topic"
            aria-describedby={`${topicId}-hint`}
            rows={3}
            data-autofocus={isDescribing}
            maxLength={CHANNEL_LIMITS.topic}
            value={typedTopic}
            onChange={(event) => setTopic(event.target.value)}
          />
        </FormField>
      )}
    </FormDialog>
  );
}
