/** Sets the last day of a guest, as it begins and ends where the moderator is. */
import { useState } from "react";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import type { MemberDialogProps } from "./member-dialog-props";
import { setMemberExpiry } from "./members-api";
import { useMemberChange } from "./use-member-change";

export function GuestEndDateDialog({ orgId, member, onClose }: MemberDialogProps) {
  const { engine, action, save } = useMemberChange(orgId, onClose);
  const [day, setDay] = useState(member.expiresAt === null ? "" : localDay(member.expiresAt));
  const end = endOfDay(day);
  const setEnd = (expiresAt: number | null) =>
    save(() => setMemberExpiry(engine, orgId, member.id, expiresAt));
  return (
    <ModalDialog
      title={`${member.displayName}'s end date`}
      onClose={onClose}
      footer={
        <>
          {member.expiresAt !== null && (
            <button
              type="button"
              className="button secondary"
              disabled={action.busy}
              onClick={() => setEnd(null)}
            >
              No end date
            </button>
          )}
          <button
            type="button"
            className="button"
            disabled={action.busy || end === null}
            onClick={() => setEnd(end)}
          >
            {action.busy ? "Saving…" : "Save"}
          </button>
        </>
      }
    >
      <div className="forms-step">
        <p>
          On this day they leave the community, exactly as if removed: channels, teams, groups and meeting
          invitations.
        </p>
        <ErrorBanner text={action.error} />
        <TextField
          label="Last day"
          type="date"
          first
          min={localDay(Date.now())}
          value={day}
          onValue={setDay}
        />
      </div>
    </ModalDialog>
  );
}

/** As date fields write it. */
export function localDay(time: number): string {
  const date = new Date(time);
  const digits = (value: number, length: number) => String(value).padStart(length, "0");
  return [digits(date.getFullYear(), 4), digits(date.getMonth() + 1, 2), digits(date.getDate(), 2)].join("-");
}

/** Null without a day. */
export function endOfDay(day: string): number | null {
  const [year = 0, month = 0, date = 0] = day.split("-").map(Number);
  return day ? new Date(year, month - 1, date, 23, 59, 59).getTime() : null;
}
