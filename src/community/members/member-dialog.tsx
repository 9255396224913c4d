/** What moderators change about one member, and members about themselves: each question has its own dialog. */
import { useState } from "react";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { useEngine } from "../../application/state/engine-context";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { useTextDraft } from "../../application/ui/settings/text-draft";
import { addVoiceBan, banMember } from "../moderation/moderation-api";
import { trimToNull } from "../moderation/safety";
import { GuestEndDateDialog } from "./guest-end-date-dialog";
import type { MemberDialogProps } from "./member-dialog-props";
import { invalidateMemberDisplay } from "./member-display";
import { memberLists } from "./member-lists";
import { removeMember, updateMember } from "./members-api";
import { TimeoutDialog } from "./timeout-dialog";
import { useMemberChange } from "./use-member-change";

function MemberTitleDialog({ orgId, member, onClose }: MemberDialogProps) {
  const engine = useEngine();
  const draft = useTextDraft({
    stored: member.title ?? "",
    load: async () => {
      const members = await memberLists(engine).reload(orgId);
      return members.find(({ id }) => id === member.id)?.title ?? "";
    },
    save: async (title) => {
      await updateMember(engine, orgId, member.id, { title: trimToNull(title) });
      invalidateMemberDisplay(engine, orgId);
      onClose();
    },
  });
  return (
    <FormDialog
      title={`Title for ${member.displayName}`}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: draft.theirs.text !== undefined }}
      action={draft}
      question={<DraftQuestion draft={draft} names={{ text: "Title" }} />}
      onClose={onClose}
      onSubmit={draft.save}
    >
      <NameField
        label="Title"
        first
        placeholder="e.g. Head of design"
        maxLength={MEMBER_LIMITS.title}
        value={draft.value.text}
        onValue={(text) => draft.change({ text })}
      />
    </FormDialog>
  );
}

function VoiceBanDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  const [reason, setReason] = useState("");
  return (
    <FormDialog
      title={`Voice ban ${member.displayName}?`}
      submit={{ label: "Voice ban", busyLabel: "Banning…", danger: true }}
      action={action}
      onClose={onClose}
      onSubmit={() => save(() => addVoiceBan(engine, orgId, member.id, reason))}
    >
      <p>
        They're taken out of any voice call here and can't join this community's voice channels until you lift
        it (Community settings › Bans). They can still read and chat.
      </p>
      <TextField
        label="Reason (optional, only moderators see it)"
        maxLength={MEMBER_LIMITS.reason}
        value={reason}
        onValue={setReason}
      />
    </FormDialog>
  );
}

function BanDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  const [reason, setReason] = useState("");
  return (
    <FormDialog
      title={`Ban ${member.displayName}?`}
      submit={{ label: "Ban", busyLabel: "Banning…", danger: true }}
      action={action}
      onClose={onClose}
      onSubmit={() => save(() => banMember(engine, orgId, member.id, reason))}
    >
      <p>
        They're removed from the community and can't come back until you lift the ban (Community settings ›
        Bans).
      </p>
      <TextField
        label="Reason (optional)"
        maxLength={MEMBER_LIMITS.reason}
        value={reason}
        onValue={setReason}
      />
    </FormDialog>
  );
}

function RemoveFromCommunityDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  return (
    <FormDialog
      title={`Remove ${member.displayName}?`}
      submit={{ label: "Remove", busyLabel: "Removing…", danger: true }}
      action={action}
      onClose={onClose}
      onSubmit={() => save(() => removeMember(engine, orgId, member.id))}
    >
      <p>They'll lose access to this community's channels and voice rooms. Direct messages with them stay.</p>
    </FormDialog>
  );
}

const DIALOGS = {
  ban: BanDialog,
  endDate: GuestEndDateDialog,
  remove: RemoveFromCommunityDialog,
  timeout: TimeoutDialog,
  title: MemberTitleDialog,
  voiceBan: VoiceBanDialog,
};

export type MemberQuestion = keyof typeof DIALOGS;

export default function MemberDialog({ about, ...props }: MemberDialogProps & { about: MemberQuestion }) {
  const Dialog = DIALOGS[about];
  return <Dialog {...props} />;
}
