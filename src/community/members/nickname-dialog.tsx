/** How somebody is called in one community alone. */
import { useState } from "react";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { describeWith } from "../../application/readable-error";
import { useOnlineData } from "../../application/ui/data/online-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { NameField } from "../../application/ui/forms/name-field";
import { checkNickname, setMemberNickname, trimToNull } from "../moderation/safety";
import { memberLists } from "./member-lists";
import { useMemberChange } from "./use-member-change";

const describeFailure = describeWith("Couldn't save the nickname.");

interface NicknameDialogProps {
  orgId: string;
  userId: string;
  name?: string;
  /** Looked up where it isn't given. */
  nickname?: string | null;
  onClose: () => void;
}

export default function NicknameDialog({ orgId, userId, name, nickname, onClose }: NicknameDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose, describeFailure);
  const known = useOnlineData(async () => {
    if (nickname !== undefined) return nickname;
    const members = await memberLists(engine).fetch(orgId);
    return members.find(({ id }) => id === userId)?.nickname ?? null;
  }, [engine, orgId, userId, nickname]);
  const [typed, setTyped] = useState<string | null>(null);
  const text = typed ?? known.data ?? "";
  const isSelf = userId === engine.device.userId;
  return (
    <FormDialog
      title={isSelf ? "Change nickname" : `Nickname for ${name ?? "this member"}`}
      submit={{ label: "Save", busyLabel: "Saving…" }}
      action={{ busy: action.busy, error: action.error ?? known.error }}
      onClose={onClose}
      onSubmit={() => {
        const problem = checkNickname(text);
        // It may be unknown still.
        if (typed === null) onClose();
        else if (problem) action.setError(problem);
        else save(() => setMemberNickname(engine, orgId, userId, trimToNull(text)));
      }}
    >
      <NameField
        label="Nickname"
        first
        maxLength={MEMBER_LIMITS.nickname}
        value={text}
        onValue={setTyped}
        hint={
          isSelf
            ? "People see it only in this community. Leave it empty to go by your username."
            : "Shown only in this community. Leave it empty to show their username again."
        }
      />
    </FormDialog>
  );
}
