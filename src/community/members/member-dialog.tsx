/** What moderators change about one member, and members about themselves: each question has its own dialog. */
import { useState } from "react";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { addVoiceBan, banMember } from "../moderation/moderation-api";
import { trimToNull } from "../moderation/safety";
import { GuestEndDateDialog } from "./guest-end-date-dialog";
import type { MemberDialogProps } from "./member-dialog-props";
import { removeMember, updateMember } from "./members-api";
import { TimeoutDialog } from "./timeout-dialog";
import { useMemberChange } from "./use-member-change";

function MemberTitleDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  const [title, setTitle] = useState(member.title ?? "");
  return (
    <FormDialog
      title={`Title for ${member.displayName}`}
      submit={{ label: "Save", busyLabel: "Saving…" }}
      action={action}
      onClose={onClose}
      onSubmit={() => save(() => updateMember(engine, orgId, member.id, { title: trimToNull(title) }))}
    >
      <NameField
        label="Title"
        first
        placeholder="e.g. Head of design"
        maxLength={MEMBER_LIMITS.title}
        value={title}
        onValue={setTitle}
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
