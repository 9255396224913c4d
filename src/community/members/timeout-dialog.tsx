/** Keeps a member quiet for a while: choosing how long does it at once. */
import { useState } from "react";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { timeoutMember } from "../moderation/moderation-api";
import { TIMEOUT_DURATIONS } from "../moderation/safety";
import type { MemberDialogProps } from "./member-dialog-props";
import { useMemberChange } from "./use-member-change";

/**
 * Each duration button is the confirmation itself; there is no separate submit. save runs the
 * request, then refreshes the member's display and closes the dialog. A request that fails skips
 * both later steps, so the dialog stays open with the typed reason and the error.
 */
export function TimeoutDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  const [reason, setReason] = useState("");
  // Turns a duration into an end time at the moment of the click, by this device's clock:
  // 3,600,000 ms chosen at 12:00 ends at 13:00. Computing it while rendering would lose the time
  // spent typing the reason, which is sent as typed.
  const timeOut = (ms: number) =>
    save(() => timeoutMember(engine, orgId, member.id, Date.now() + ms, reason));
  return (
    <ModalDialog title={`Time out ${member.displayName}`} onClose={onClose}>
      <div className="forms-step">
        <p>
          They can read but not post, share files or talk in voice channels, anywhere in the community, and
          they're taken out of its calls.
        </p>
        <ErrorBanner text={action.error} />
        <TextField
          label="Reason (optional, in the audit log)"
          maxLength={MEMBER_LIMITS.reason}
          value={reason}
          onValue={setReason}
        />
        <div className="dialog-choices">
          {TIMEOUT_DURATIONS.map(({ label, ms }) => (
            <button
              key={ms}
              type="button"
              className="button secondary"
              disabled={action.busy}
              onClick={() => timeOut(ms)}
            >
              {label}
            </button>
          ))}
        </div>
      </div>
    </ModalDialog>
  );
}
