/** What comes before a role stops to work, or ends: how many people it concerns, and whether there is a way back. */
import type { RoleRecord } from "../../../contract/communities/role-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { pluralize } from "../../i18n/pluralize";
import { reloadRoles } from "./known-roles";
import { useDependsOn } from "./own-role";
import { deleteRole, updateRole } from "./roles-api";

interface RoleQuestionProps {
  orgId: string;
  role: RoleRecord;
  onClose: () => void;
}

/**
 * Warns of two things that are easily missed, each on its own condition: that one loses powers
 * oneself, and that people come into channels which this role has kept them out of. A role that
 * only restricts grants nothing to lose, so the first warning stays away even if one has it.
 */
export function ArchiveRoleDialog({ orgId, role, onClose }: RoleQuestionProps) {
  const engine = useEngine();
  const action = useAction();
  const isOwn = useDependsOn(orgId, role.id);
  // The update carries the rev of the role in the props, so it is refused if somebody has changed
  // the role since. In that case, or if the reload fails, onClose isn't reached and the dialog
  // stays open with the action's error.
  const archive = async () => {
    await updateRole(engine, role, { archived: true });
    await reloadRoles(engine, orgId);
    onClose();
  };
  return (
    <FormDialog
      title={`Archive ${role.name}?`}
      submit={{ label: "Archive", busyLabel: "Archiving…" }}
      action={action}
      onSubmit={() => void action.run(archive)}
      onClose={onClose}
    >
      <p>
        It grants nothing from then on, and channels that only it opens close for{" "}
        {pluralize(role.memberCount, "person", "people")}. They keep the role, and have everything back when
        you restore it.
      </p>
      {isOwn && role.permissions.length > 0 && (
        <p className="banner warning">
          You have it yourself, and lose what only it allows. Somebody else may have to restore it.
        </p>
      )}
      {role.keepsOut && (
        <p className="banner warning">
          It also keeps people out of channels. Where nothing else does, they come in as soon as it's
          archived.
        </p>
      )}
    </FormDialog>
  );
}

/**
 * Unlike archiving, this sends the id alone and no rev, so an edit made meanwhile by somebody else
 * doesn't stop it.
 */
export function DeleteRoleDialog({ orgId, role, onClose }: RoleQuestionProps) {
  const engine = useEngine();
  const action = useAction();
  // The reload comes before closing, so that the deleted role has left the list by the time the
  // list can be used again.
  const remove = async () => {
    await deleteRole(engine, role.id);
    await reloadRoles(engine, orgId);
    onClose();
  };
  return (
    <FormDialog
      title={`Delete ${role.name}?`}
      submit={{ label: "Delete role", busyLabel: "Deleting…", danger: true }}
      action={action}
      onSubmit={() => void action.run(remove)}
      onClose={onClose}
    >
      <p>
        {pluralize(role.memberCount, "person", "people")} {role.memberCount === 1 ? "loses" : "lose"} the role
        for good, and what channels allow it goes, too. This can't be undone.
      </p>
    </FormDialog>
  );
}
