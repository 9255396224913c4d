/** Changes what a group or a channel is called, and what a channel is about. */
import { useId } from "react";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { GROUP_LIMITS } from "../../../contract/conversations/group-limits";
import { fetchConversation } from "../../application/engine/conversations";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { FormField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { changedMembers, jsonEqual } from "../../application/ui/settings/json-equal";
import { useDraft } from "../../application/ui/settings/use-draft";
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

const NAMES = { name: "Name", topic: "Topic" };

const read = ({ name, topic }: Conversation) => ({ name: name ?? "", topic: topic ?? "" });

/** As it is saved. */
const written = ({ name, topic }: ReturnType<typeof read>) => ({
  name: name.trim(),
  topic: topic.trim() || null,
});

export function EditConversationDialog({ conversation, isDescribing, onClose }: EditConversationDialogProps) {
  const engine = useEngine();
  const topicId = useId();
  const draft = useDraft({
    stored: conversation,
    read,
    load: async () => (await fetchConversation(engine, conversation.id)) ?? conversation,
    looksFirst: true,
    save: async (value, base) => {
      const changes = changedMembers(written(read(base)), written(value));
      const saved = await updateChannel(engine, conversation.id, changes);
      onClose();
      return saved;
    },
    describe,
  });
  const { name, topic } = draft.value;
  const before = read(conversation);
  const isChannel = conversation.type === "CHANNEL";
  const problem = lengthProblem(name.trim());
  const isChanged = !jsonEqual(written(before), written(draft.value));
  const isAsked = Object.keys(draft.theirs).length > 0;
  const canSave = problem === null && isChanged && !isAsked;
  return (
    <FormDialog
      title={isChannel ? "Edit channel" : "Edit group"}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: !canSave }}
      action={draft}
      question={<DraftQuestion draft={draft} names={NAMES} />}
      onSubmit={() => canSave && draft.save()}
      onClose={onClose}
    >
      <NameField
        label={NAMES.name}
        hint={name === before.name ? undefined : (problem ?? undefined)}
        value={name}
        onValue={(text) => draft.change({ name: text })}
        maxLength={GROUP_LIMITS.name}
        autoComplete="off"
        data-autofocus={!isDescribing || undefined}
      />
      {isChannel && (
        <FormField
          id={topicId}
          label={NAMES.topic}
          hint="Shown under the channel's name. Everyone in the community who can see the channel sees it."
        >
          <textarea
            id={topicId}
            className="input edit-conversation-dialog-topic"
            aria-describedby={`${topicId}-hint`}
            rows={3}
            data-autofocus={isDescribing}
            maxLength={CHANNEL_LIMITS.topic}
            value={topic}
            onChange={(event) => draft.change({ topic: event.target.value })}
          />
        </FormField>
      )}
    </FormDialog>
  );
}
