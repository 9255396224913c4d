/** Somebody in the directory of a community, with the menu of what the user can do about them. */
import { Ellipsis } from "lucide-react";
import { useAction } from "../../application/ui/data/action";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { offeredEntries } from "../../application/ui/menus/menu";
import { MenuButton } from "../../application/ui/menus/menu-button";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { formatEnd, getDateFormatters } from "../../i18n/dates";
import { BotTag } from "../../people/look/badges";
import { PersonAvatar } from "../../people/person-summary";
import { isActiveUntil, nicknameOrName } from "../moderation/safety";
import type { MemberRecord } from "../org-records";
import { getRoleLabel } from "../roles/base-roles";
import { type MemberPowers, memberEntries } from "./member-entries";
import "./people-row.css";

interface PeopleRowProps {
  /** Null until it is known what the user may do. */
  powers: MemberPowers | null;
  member: MemberRecord;
}

/**
 * Draws one member and gathers whatever their menu can start: entries either open a dialog through
 * dialog.show or run a step through act. The open dialog and the error of a failed step are both
 * drawn inside the row itself, so they belong to this member.
 */
export function PeopleRow({ powers, member }: PeopleRowProps) {
  const action = useAction();
  const dialog = useOwnDialog();
  const { displayName, timeoutUntil, orgRole } = member;
  // The "Timed out" tag is compared with Date.now() only while rendering. Without a render at the
  // end of the timeout, the tag would stay until something else redrew the row.
  useRedrawAt(timeoutUntil);
  const act = (step: () => Promise<unknown>) => void action.run(step);
  // While powers is null there are no entries, and an empty span takes the place of the menu
  // button. The "(you)" mark waits for powers too, as the user's own id is read from there.
  const entries = powers ? offeredEntries(memberEntries(powers, member, { show: dialog.show, act })) : [];
  return (
    <div className="people-row">
      <PersonAvatar person={member} size={36} withPresence />
      <span className="two-lines">
        <Name member={member} isMe={powers?.engine.device.userId === member.id} />
        <small dir="auto">{describeMember(member)}</small>
      </span>
      {isActiveUntil(timeoutUntil, Date.now()) && (
        <span className="tag people-row-timeout" title={`Until ${formatEnd(timeoutUntil)}`}>
          Timed out
        </span>
      )}
      <span className="tag people-row-role">{getRoleLabel(orgRole)}</span>
      {entries.length > 0 ? (
        <MenuButton label={`Manage ${displayName}`} title={`Manage ${displayName}`} entries={entries}>
          <Ellipsis size={18} aria-hidden />
        </MenuButton>
      ) : (
        <span className="people-row-no-menu" />
      )}
      <ErrorBanner text={action.error} />
      {dialog.ui}
    </div>
  );
}

/**
 * The display name follows in brackets only if the nickname holds more than blanks: nickname "Ace"
 * with display name "Alice" reads "Ace (Alice)". Each name has its own bdi, so right-to-left text
 * in one does not reorder the brackets or the other.
 */
function Name({ member: { displayName, nickname, bot }, isMe }: { member: MemberRecord; isMe: boolean }) {
  return (
    <strong>
      <bdi>{nicknameOrName(displayName, nickname)}</bdi>
      {nickname?.trim() && (
        <span className="faint">
          {" "}
          (<bdi>{displayName}</bdi>)
        </span>
      )}
      {bot && <BotTag />}
      {isMe && <span className="faint"> (you)</span>}
    </strong>
  );
}

function describeMember({ username, title, orgRole, expiresAt }: MemberRecord): string {
  // False for anyone but a guest with an end date, which lets the filter below drop it.
  const end =
    orgRole === "GUEST" &&
    expiresAt !== null &&
    `guest until ${getDateFormatters().fullDate.format(expiresAt)}`;
  return [`@${username}`, title, end].filter(Boolean).join(" · ");
}
