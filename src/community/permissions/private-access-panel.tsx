/** Whether a category or a channel is private, and who may see it then. */
import { Fragment } from "react";
import { memberSubject } from "../../../contract/communities/rule-subjects";
import type { UserSummary } from "../../../contract/people/people-records";
import { conversationMembers } from "../../application/engine/conversation-members";
import { useServed } from "../../application/state/use-served";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { LongList } from "../../application/ui/lists/long-list";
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

/**
 * The most members the picker may offer at once, passed on to useSubjects.
 */
const MOST_FOUND = 6;

interface PrivateAccessPanelProps {
  orgId: string;
  target: OverwriteTarget;
  /** Whoever was added sees it too. */
  isForAdded: boolean;
  /** Not everybody in the community sees it, maybe because of its category. */
  isClosed: boolean;
  /**
   * Source of both the grantees and the roles on offer, so the two come from the same state of the
   * rules.
   */
  answer: OverwritesAnswer;
  busy: boolean;
  write: (change: OverwriteChange) => void;
  /**
   * Separate from write, because being private doesn't always rest on a rule: a channel can also
   * be for added people or closed by its category.
   */
  onPrivate: (isPrivate: boolean) => void;
  /**
   * Gets the subject of a grantee or of somebody who was added; the panel leaves it to the parent
   * what has to be undone.
   */
  onRemove: (subject: string) => void;
}

/**
 * Puts together two sources of access: subjects whose rules allow the view, and people who were
 * added to the channel. Both are shown with the same row, and anyone in both appears once, among
 * the grantees.
 */
export function PrivateAccessPanel(props: PrivateAccessPanelProps) {
  const { orgId, target, isForAdded, isClosed, answer, busy, write, onPrivate, onRemove } = props;
  const { overwrites, canManage } = answer;
  // True only if the rules of this very place deny the view to everyone. The switch is also on for
  // isForAdded and isClosed, while the warning about an empty list needs this one.
  const isShut = isChannelPrivate(overwrites);
  const grantees = channelViewGrantees(overwrites);
  const added = useAdded(isForAdded ? target.id : null, grantees);
  const what = target.type === "category" ? "this category's channels" : "this channel";
  // Null means that the added people aren't known yet, which is not the same as nobody. Two
  // grantees and three added people give 5; where nobody can be added, only the grantees count.
  const listed = isForAdded && !added ? null : grantees.length + (added?.length ?? 0);
  const text = accessText(isShut || isForAdded, isClosed, listed);
  // Shared by both lists. The button's accessible name carries the label, as otherwise all of them
  // would just be called "Remove".
  const row = (grantee: Grantee) => (
    <div className="overwrites-editor-grantee" style={toneStyle(grantee.color)}>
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
  );
  return (
    <>
      <Card>
        <SwitchSetting
          title={`Private ${target.type}`}
          hint={`Only the roles and members below can see ${what}. Owners and admins always can.`}
          on={isShut || isForAdded || isClosed}
          disabled={busy || !canManage}
          onChange={onPrivate}
        />
      </Card>
      {isShut && grantees.length === 0 && (
        <p className="banner warning" role="status">
          Only owners and admins can see {what} now. Add the roles or members who should.
        </p>
      )}
      <section className="overwrites-editor-section" aria-label="Who can access">
        <h3>Who can access</h3>
        {text && <p className="faint">{text}</p>}
        {grantees.map((grantee) => (
          <Fragment key={grantee.subject}>{row(grantee)}</Fragment>
        ))}
        {added && added.length > 0 && (
          <LongList
            label="People who were added"
            items={added}
            keyOf={({ subject }) => subject}
            nameOf={({ label }) => label}
            row={row}
          />
        )}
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

/**
 * The part of an overwrite that a row needs. Added people have no allow or deny lists, so they fit
 * this type but not the full one.
 */
type Grantee = Pick<PermissionOverwrite, "subject" | "kind" | "label" | "color">;

/** Who is in a channel for people who are added, beside those whom its rules name. Null until they are known. */
function useAdded(channelId: string | null, named: readonly Grantee[]): Grantee[] | null {
  const { value } = useServed(conversationMembers, channelId);
  if (!value) return null;
  // Owners and admins get in anyway and the texts speak of whoever is there besides them. Counting
  // them would keep "Nobody besides owners and admins." from showing.
  const isListed = ({ orgRole }: UserSummary) => orgRole !== "OWNER" && orgRole !== "ADMIN";
  // The id is turned into a subject first, so that it can be compared with the rules. Whoever is
  // already named by a rule is then left out, or they would be listed and counted twice.
  return value
    .filter(isListed)
    .map(
      ({ id, displayName }): Grantee => ({
        subject: memberSubject(id),
        kind: "member",
        label: displayName,
        color: null,
      }),
    )
    .filter(({ subject }) => named.every((grantee) => grantee.subject !== subject));
}

/**
 * Null means no text, because the rows below speak for themselves. A place that is closed only by
 * its category isn't private in this sense and gets a line about that category.
 */
function accessText(isPrivate: boolean, isClosed: boolean, listed: number | null): string | null {
  // Has to come before the count is looked at: null isn't 0, so the next line would return no text
  // at all while the people are still unknown.
  if (isPrivate && listed === null) return "The people who were added to it.";
  if (isPrivate) return listed === 0 ? "Nobody besides owners and admins." : null;
  return isClosed
    ? "The roles and members that its category lets in."
    : "Everyone in the community (it isn't private).";
}

/**
 * Only roles get the "@"; a member's name stands as it is.
 */
function subjectLabel({ kind, label }: Grantee): string {
  return kind === "role" ? `@${label}` : label;
}

/**
 * The two texts come after the spread, so they win over any that subjectKind brings along.
 */
const GRANTEE = {
  ...subjectKind((role) => `+ @${role}`),
  searchLabel: "Find a member to add",
  placeholder: "Add a member by name or @username",
};

interface GranteePickerProps {
  orgId: string;
  roles: OverwritesAnswer["roles"];
  /**
   * The subjects whose rules already let them in, which the picker is told to leave out.
   */
  taken: readonly string[];
  busy: boolean;
  onPick: (subject: string) => void;
}

/**
 * Offers roles and members in one list and reports the pick as a subject, ready for a rule. The
 * panel answers by allowing the view, which also lifts a denial the subject may have had. While a
 * save is running, each choice is disabled.
 */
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
