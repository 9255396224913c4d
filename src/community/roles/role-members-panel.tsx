/** Who has a role, and giving it to others. */
import { useCallback, useMemo } from "react";
import type { RoleMemberEntry, RoleRecord } from "../../../contract/communities/role-records";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { QuestionDialog } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { useListData } from "../../application/ui/lists/list-data";
import { LoadedList } from "../../application/ui/lists/loaded-list";
import { NamedMember } from "../members/named-member";
import { PERSON, useMembers } from "../pickers/person-choice";
import { getRoleLabel } from "./base-roles";
import { knownRoles, reloadRoles } from "./known-roles";
import { OWN_LOSS, useDependsOn } from "./own-role";
import { addRoleMember, fetchRoleMembers, removeRoleMember } from "./roles-api";
import "./role-members-panel.css";

const MOST_OFFERED = 8;
/** Everybody's names are only asked for unasked where they are few. */
const SMALL = 200;

interface RoleMembersPanelProps {
  orgId: string;
  role: Pick<RoleRecord, "id" | "name" | "memberCount" | "canEdit" | "canHandOn">;
  mayAssign: boolean;
}

/**
 * Kept outside the component so that they are the same functions on each render.
 */
const keyOf = ({ id }: RoleMemberEntry) => id;
const nameOf = ({ displayName }: RoleMemberEntry) => displayName;

/**
 * The list of holders and the choice of people to add are fed from one another: whoever is in the
 * list isn't offered. Giving or taking the role reloads the community's roles, the new memberCount
 * comes back in as a prop, and that makes the list load again. The caller must therefore pass a
 * role from the served answer, not a copy it keeps.
 */
export function RoleMembersPanel({ orgId, role, mayAssign }: RoleMembersPanelProps) {
  const engine = useEngine();
  const action = useAction();
  // A community of exactly 200 still counts as small. One that the state doesn't know is taken to
  // have 0 members, and so is small, too.
  const isSmall = useAppState(({ orgs }) => (orgs.find(({ id }) => id === orgId)?.memberCount ?? 0) <= SMALL);
  const findMembers = useMembers(orgId);
  // The count is another one whenever somebody has given or taken the role.
  const holders = useListData(() => fetchRoleMembers(engine, role.id), [engine, role.id, role.memberCount]);
  // Until the holders have loaded this is an empty set, so nobody is left out of the offer on its
  // account.
  const held = useMemo(() => new Set(holders.data?.map(keyOf)), [holders.data]);

  const { run, busy } = action;
  // Giving and taking differ only in the request, as addRoleMember and removeRoleMember take the
  // same arguments. Failures end up in action.error and are shown in the banner.
  const change = useCallback(
    (work: typeof addRoleMember, userId: string) =>
      void run(async () => {
        await work(engine, role.id, userId);
        // Only after the service has answered: a reload sent earlier could bring back the old
        // memberCount, and the list of holders would not load again.
        await reloadRoles(engine, orgId);
      }),
    [engine, role.id, orgId, run],
  );
  // Somebody who may assign this role can do so for those who answer to them, and for themselves,
  // though nobody answers to themselves. Both the Remove buttons and the people offered go by
  // this.
  const mayChange = useCallback(
    ({ id, answersToMe }: Pick<RoleMemberEntry, "id" | "answersToMe">) =>
      mayAssign && (answersToMe || id === engine.device.userId),
    [mayAssign, engine],
  );
  const isOwn = useDependsOn(orgId, role.id);
  const { show, ui } = useOwnDialog();
  const remove = useCallback(
    (userId: string) => {
      const act = () => change(removeRoleMember, userId);
      // The question comes only when people take the role from themselves and depend on it. Taking
      // it from anybody else happens at once, even if one has it oneself.
      if (!isOwn || userId !== engine.device.userId) act();
      else show((close) => <QuestionDialog {...OWN_LOSS} onAgree={act} onClose={close} />);
    },
    [change, isOwn, engine, show],
  );
  // Remembered between renders and made anew when "busy" changes, as the buttons of all rows are
  // disabled while one change is on its way.
  const row = useCallback(
    (holder: RoleMemberEntry) => (
      <div className="person-row">
        <NamedMember
          id={holder.id}
          displayName={holder.displayName}
          line={`@${holder.username} · ${getRoleLabel(holder.orgRole).toLowerCase()}`}
        />
        {mayChange(holder) && (
          <button
            type="button"
            className="button secondary small"
            aria-label={`Remove ${holder.displayName}`}
            disabled={busy}
            onClick={() => remove(holder.id)}
          >
            Remove
          </button>
        )}
      </div>
    ),
    [mayChange, busy, remove],
  );
  // An error from giving or taking comes first in the banner. One from loading is shown there only
  // while an earlier list is still on the screen. In a small community the choice gets no "start"
  // and can offer people unasked; in a large one it starts from an empty list until something is
  // typed.
  return (
    <div className="role-members-panel">
      <ErrorBanner text={action.error ?? (holders.data && holders.error)} />
      {role.canEdit && !role.canHandOn && (
        <p className="faint">
          In some channels it changes more than you may do there, so you can't give it or take it.
        </p>
      )}
      {mayAssign && (
        <ChoiceList
          {...PERSON}
          label="Members without this role"
          searchLabel="Add members by name or @username"
          from={findMembers}
          start={isSmall ? undefined : []}
          empty={(words) => words && "No one else matches."}
          most={MOST_OFFERED}
          // Guests have no other roles.
          isOffered={(member) => !held.has(member.id) && member.orgRole !== "GUEST" && mayChange(member)}
          isDisabled={() => busy}
          effect={() => ({ text: "Add", state: "offered" })}
          onPick={({ id }) => change(addRoleMember, id)}
        />
      )}
      <section aria-label={`People with ${role.name}`}>
        <h3 className="group-heading">{`People with ${role.name}`}</h3>
        <LoadedList
          label={`People with ${role.name}`}
          from={holders}
          keyOf={keyOf}
          nameOf={nameOf}
          row={row}
          empty={<p className="faint">Nobody has this role yet.</p>}
        />
      </section>
      {ui}
    </div>
  );
}

interface RoleHoldersDialogProps {
  orgId: string;
  roleId: string;
  onClose: () => void;
}

/**
 * The same panel in a dialog of its own. The role is looked up in the served answer on each
 * render, so its count stays current, which the panel relies on to load its list again.
 */
export function RoleHoldersDialog({ orgId, roleId, onClose }: RoleHoldersDialogProps) {
  const { value: answer } = useServed(knownRoles, orgId);
  const role = answer?.roles.find(({ id }) => id === roleId);
  // Also the case when the role is deleted while the dialog is open: it then draws nothing, and
  // onClose isn't called.
  if (!answer || !role) return null;
  const footer = (
    <button type="button" className="button" onClick={onClose}>
      Done
    </button>
  );
  return (
    <ModalDialog title={`People with ${role.name}`} onClose={onClose} footer={footer}>
      <RoleMembersPanel orgId={orgId} role={role} mayAssign={answer.me.canAssign && role.canAssign} />
    </ModalDialog>
  );
}
