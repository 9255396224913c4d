import { useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { confirmChannelName } from "./channel-name";
import { deleteChannel } from "./channels-api";

const describe = describeWith("Couldn't delete the channel.");

interface DeleteChannelDialogProps {
  orgId: string;
  channel: Pick<Conversation, "id" | "name">;
  onClose: () => void;
}

export function DeleteChannelDialog({ orgId, channel, onClose }: DeleteChannelDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const [typed, setTyped] = useState("");
  const isConfirmed = confirmChannelName(channel.name, typed);
  const remove = async () => {
    await deleteChannel(engine, orgId, channel.id, typed);
    onClose();
  };
  return (
    <FormDialog
      title={`Delete #${channel.name ?? "channel"}?`}
      submit={{ label: "Delete channel", busyLabel: "Deleting…", danger: true, disabled: !isConfirmed }}
      action={action}
      onSubmit={() => isConfirmed && void action.run(remove)}
      onClose={onClose}
    >
      <p>
        This deletes the channel for everyone, with the server's copies of its messages and files. People keep
        the messages already on their own devices. It can't be undone.
      </p>
      <TextField
        label="Type the channel's name to confirm"
        placeholder={channel.name ?? undefined}
        autoComplete="off"
        spellCheck={false}
        data-unmissed
        value={typed}
        onValue={setTyped}
        data-autofocus
      />
    </FormDialog>
  );
}
