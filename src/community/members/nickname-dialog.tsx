/** How somebody is called in one community alone. */
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { describeWith, ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { NameField } from "../../application/ui/forms/name-field";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { useTextDraft } from "../../application/ui/settings/text-draft";
import { checkNickname, setMemberNickname, trimToNull } from "../moderation/safety";
import { invalidateMemberDisplay } from "./member-display";
import { memberLists } from "./member-lists";

const describeFailure = describeWith("Couldn't save the nickname.");

interface NicknameDialogProps {
  orgId: string;
  userId: string;
  /**
   * Used in the title about somebody else, where "this member" stands in for it.
   */
  name?: string;
  /** Looked up where it isn't given. */
  nickname?: string | null;
  onClose: () => void;
}

export default function NicknameDialog({ orgId, userId, name, nickname, onClose }: NicknameDialogProps) {
  const engine = useEngine();
  const known = useOnlineData(async () => {
    // Undefined means that the caller didn't say, null that there is no nickname. Testing for a
    // falsy value would look up the second for nothing.
    if (nickname !== undefined) return nickname;
    const members = await memberLists(engine).fetch(orgId);
    return members.find(({ id }) => id === userId)?.nickname ?? null;
  }, [engine, orgId, userId, nickname]);
  // Empty stands for no nickname, but also for one that is still loading or couldn't be loaded.
  // That is why submitting an unchanged draft just closes the dialog: saving the empty text could
  // wipe a nickname that nobody has seen.
  const stored = known.data ?? "";
  const draft = useTextDraft({
    stored,
    // Gives empty text for no nickname, as `stored` does, so that the two compare as equal.
    load: async () => {
      const members = await memberLists(engine).reload(orgId);
      return members.find(({ id }) => id === userId)?.nickname ?? "";
    },
    // The check comes before the request, so a bad nickname is never sent. Closing comes last: if
    // the check or the request throws, the dialog stays open with the text in it.
    save: async (text) => {
      const problem = checkNickname(text);
      if (problem) throw new ReadableError(problem);
      await setMemberNickname(engine, orgId, userId, trimToNull(text));
      invalidateMemberDisplay(engine, orgId);
      onClose();
    },
    describe: describeFailure,
  });
  // Changes the wording alone; the request is the same for oneself and for others.
  const isSelf = userId === engine.device.userId;
  return (
    <FormDialog
      title={isSelf ? "Change nickname" : `Nickname for ${name ?? "this member"}`}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: draft.theirs.text !== undefined }}
      action={{ busy: draft.busy, error: draft.error ?? known.error }}
      question={<DraftQuestion draft={draft} names={{ text: "Nickname" }} />}
      onClose={onClose}
      // It may be unknown still.
      onSubmit={draft.isDirty ? draft.save : onClose}
    >
      <NameField
        label="Nickname"
        first
        maxLength={MEMBER_LIMITS.nickname}
        value={draft.value.text}
        onValue={(text) => draft.change({ text })}
        hint={
          isSelf
            ? "People see it only in this community. Leave it empty to go by your username."
            : "Shown only in this community. Leave it empty to show their username again."
        }
      />
    </FormDialog>
  );
}
