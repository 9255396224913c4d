/** Whether a category or a channel is private, and who may see it then. */
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { toneStyle } from "../pickers/role-choice";
import { subjectId, subjectKind, useSubjects } from "../pickers/subject-choice";
import {
  channelViewGrantees,
  channelViewOverrideFor,
  isChannelPrivate,
  type OverwriteChange,
} from "./overwrites";
import type { OverwritesAnswer, OverwriteTarget, PermissionOverwrite } from "./overwrites-api";

const MOST_FOUND = 6;

interface PrivateAccessPanelProps {
  orgId: string;
  targetType: OverwriteTarget["type"];
  /** Whoever was added sees it too. */
  isForAdded: boolean;
  answer: OverwritesAnswer;
  busy: boolean;
  write: (change: OverwriteChange) => void;
  onPrivate: (isPrivate: boolean) => void;
  onRemove: (subject: string) => void;
}

export function PrivateAccessPanel(props: PrivateAccessPanelProps) {
  const { orgId, targetType, isForAdded, answer, busy, write, onPrivate, onRemove } = props;
  const { overwrites, canManage } = answer;
  const isClosed = isChannelPrivate(overwrites);
  const grantees = channelViewGrantees(overwrites);
  const what = targetType === "category" ? "this category's channels" : "this channel";
  return (
    <>
      <Card>
        <SwitchSetting
          title={`Private ${targetType}`}
          hint={`Only the roles and members below can see ${what}. Owners and admins always can.`}
          on={isClosed || isForAdded}
          disabled={busy || !canManage}
          onChange={onPrivate}
        />
      </Card>
      {isClosed && grantees.length === 0 && (
        <p className="banner warning" role="status">
          Only owners and admins can see {what} now. Add the roles or members who should.
        </p>
      )}
      <section className="overwrites-editor-section" aria-label="Who can access">
        <h3>Who can access</h3>
        {(!isClosed || grantees.length === 0) && <p className="faint">{accessText(isClosed, isForAdded)}</p>}
        {grantees.map((grantee) => (
          <div key={grantee.subject} className="overwrites-editor-grantee" style={toneStyle(grantee.color)}>
            <span className="overwrites-editor-name" dir="auto">
              {subjectLabel(grantee)}
            </span>
            {canManage && (
              <button
                type="button"
                className="button secondary small"
                aria-label={`Remove ${grantee.label}`}
                disabled={busy}
                onClick={() => onRemove(grantee.subject)}
              >
                Remove
              </button>
            )}
          </div>
        ))}
      </section>
      {canManage && (
        <GranteePicker
          orgId={orgId}
          roles={answer.roles}
          taken={grantees.map(({ subject }) => subject)}
          busy={busy}
          onPick={(subject) => write((current) => channelViewOverrideFor(current, subject, true))}
        />
      )}
    </>
  );
}

function accessText(isClosed: boolean, isForAdded: boolean): string {
  if (isClosed) return "Nobody besides owners and admins.";
  return isForAdded ? "The people who were added to it." : "Everyone in the community (it isn't private).";
}

function subjectLabel({ kind, label }: Pick<PermissionOverwrite, "kind" | "label">): string {
  return kind === "role" ? `@${label}` : label;
}

const GRANTEE = {
  ...subjectKind((role) => `+ @${role}`),
  searchLabel: "Find a member to add",
  placeholder: "Add a member by name or @username",
};

interface GranteePickerProps {
  orgId: string;
  roles: OverwritesAnswer["roles"];
  taken: readonly string[];
  busy: boolean;
  onPick: (subject: string) => void;
}

function GranteePicker({ orgId, roles, taken, busy, onPick }: GranteePickerProps) {
  const subjects = useSubjects({ orgId, roles, without: taken, mostMembers: MOST_FOUND });
  return (
    <section className="overwrites-editor-section" aria-label="Add members or roles">
      <h3>Add members or roles</h3>
      <ChoiceList
        {...GRANTEE}
        {...subjects}
        label="Roles and members"
        clears
        isDisabled={() => busy}
        onPick={(subject) => onPick(subjectId(subject))}
      />
    </section>
  );
}
