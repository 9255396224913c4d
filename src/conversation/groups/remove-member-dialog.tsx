import type { Conversation } from "../../../contract/conversations/conversation-records";
import { describeWith } from "../../application/readable-error";
import type { KnownUser } from "../../application/state/app-state";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { removeFromConversation } from "../../community/channels/groups-api";

const describe = describeWith("Couldn't remove them.");

interface RemoveMemberDialogProps {
  conversation: Conversation;
  member: KnownUser;
  onRemoved: () => void;
  onClose: () => void;
}

/** For whoever runs a group or a private channel. */
export function RemoveMemberDialog({ conversation, member, onRemoved, onClose }: RemoveMemberDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const remove = async () => {
    await removeFromConversation(engine, conversation.id, member.id);
    onRemoved();
    onClose();
  };
  return (
    <FormDialog
      title={`Remove ${member.displayName}?`}
      submit={{ label: "Remove", busyLabel: "Removing…", danger: true }}
      action={action}
      onSubmit={() => void action.run(remove)}
      onClose={onClose}
    >
      <p>
        {conversation.type === "GROUP"
          ? "They can't read or write in this group any more. You can add them again."
          : "They can't open this channel any more, unless their role lets them. You can add them again."}
      </p>
    </FormDialog>
  );
}
