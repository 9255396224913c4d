/** Whether a category or a channel is private, and who may see it then. */
import { useState } from "react";
import { SearchField } from "../../application/ui/search-field";
import { SettingsCard, SwitchSetting } from "../../application/ui/setting";
import { PersonSummary } from "../../people/person-summary";
import { toneStyle } from "../channels/posting-options";
import { useMemberSearch } from "../members/member-search";
import {
  channelViewGrantees,
  channelViewOverrideFor,
  isChannelPrivate,
  memberSubject,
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
      <SettingsCard>
        <SwitchSetting
          title={`Private ${targetType}`}
          hint={`Only the roles and members below can see ${what}. Owners and admins always can.`}
          on={isClosed || isForAdded}
          disabled={busy || !canManage}
          onChange={onPrivate}
        />
      </SettingsCard>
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

export function subjectLabel({ kind, label }: Pick<PermissionOverwrite, "kind" | "label">): string {
  return kind === "role" ? `@${label}` : label;
}

interface GranteePickerProps {
  orgId: string;
  roles: OverwritesAnswer["roles"];
  taken: readonly string[];
  busy: boolean;
  onPick: (subject: string) => void;
}

function GranteePicker({ orgId, roles, taken, busy, onPick }: GranteePickerProps) {
  const [typed, setTyped] = useState("");
  const { found, error, isCurrent } = useMemberSearch(orgId, typed);
  const others = found.filter(({ id }) => !taken.includes(memberSubject(id))).slice(0, MOST_FOUND);
  const pickMember = (userId: string) => {
    setTyped("");
    onPick(memberSubject(userId));
  };
  return (
    <section className="overwrites-editor-section" aria-label="Add members or roles">
      <h3>Add members or roles</h3>
      <div className="overwrites-editor-roles">
        {roles
          .filter(({ id }) => !taken.includes(id))
          .map(({ id, name, color }) => (
            <button
              key={id}
              type="button"
              className="chip"
              style={toneStyle(color)}
              disabled={busy}
              onClick={() => onPick(id)}
            >
              <span className="overwrites-editor-name" dir="auto">
                + @{name}
              </span>
            </button>
          ))}
      </div>
      <SearchField
        label="Find a member to add"
        placeholder="Add a member by name or @username"
        value={typed}
        onValue={setTyped}
        maxLength={40}
      />
      {error && (
        <p className="faint" role="status">
          {error}
        </p>
      )}
      {isCurrent && !error && others.length === 0 && (
        <p className="faint" role="status">
          Nobody else found.
        </p>
      )}
      {others.map((person) => (
        <button
          key={person.id}
          type="button"
          className="person-row"
          disabled={busy}
          onClick={() => pickMember(person.id)}
        >
          <PersonSummary person={person} />
        </button>
      ))}
    </section>
  );
}
