/** The roles of a community: what everyone may do, what each role adds, and the order that gives names their colour. */
import { ChevronRight, Plus, Trash2, Users } from "lucide-react";
import { useCallback, useMemo, useRef } from "react";
import type { RoleRecord, RolesAnswer } from "../../../contract/communities/role-records";
import { onceMoreIfStale } from "../../application/api/stale-list";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { announcePlace } from "../../application/ui/announce";
import { type Action, useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { type ShowDialog, useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useDragReorder } from "../../application/ui/lists/drag-reorder";
import { LongList } from "../../application/ui/lists/long-list";
import { moveByOffset } from "../../application/ui/lists/moving";
import { MenuButton } from "../../application/ui/menus/menu-button";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { ButtonSetting, Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { pluralize } from "../../i18n/pluralize";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import type { OrgDetail } from "../org-records";
import { EveryonePermissionsDialog } from "./everyone-permissions-dialog";
import { activeRolesOf, knownRoles, moveItemBeside, reloadRoles } from "./known-roles";
import { RoleEditorDialog } from "./role-editor-dialog";
import { RoleHoldersDialog } from "./role-members-panel";
import { ArchiveRoleDialog, DeleteRoleDialog } from "./role-questions";
import { type RoleOrder, RoleRow } from "./role-row";
import { saveRoleOrder, updateRole } from "./roles-api";
import "./roles-page.css";

/**
 * Loads one answer about the community's roles and splits it between cards for default
 * permissions, base roles, active roles and archived ones. The sections share one action and one
 * dialog, so a running change disables the buttons in both lists and its error shows in a single
 * banner. Reordering goes through useRoleOrder, which turns an arrow click or a drag into a change
 * on freshly loaded ids. Reordering and restoring end with a reload of the known roles, and the
 * new answer flows back down through the props.
 */
export default function RolesPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const orgId = detail.org.id;
  const roles = useServedData(knownRoles, orgId);
  const dialog = useOwnDialog();
  // The banner prefers this action's error to a load error. A load error gets there only when
  // roles.data is present, that is, when an older answer is still on screen.
  const action = useAction();
  // The hook has to stay on the left of the &&, so that it is called on each render. On the right
  // it would be skipped until the roles are loaded, and React needs the same hooks in the same
  // order every time. Before loading, roles.data is undefined and the result is false.
  const withOrder =
    useServerFeature(COMMUNITY_ADMIN_FEATURES.permissions) && roles.data?.me.canManage === true;
  const order = withOrder ? "; drag roles or use the arrows to change the order" : "";
  const parts = { orgId, show: dialog.show, action };
  return (
    <PageFrame
      title={title}
      lead={`Roles group people and give them powers. Members use the colour of their highest role${order}.`}
    >
      <ErrorBanner text={action.error ?? (roles.data && roles.error)} />
      <Loaded from={roles}>
        {(known) => (
          <>
            {known.everyone && (
              <Card>
                <ButtonSetting
                  icon={<Users size={18} aria-hidden />}
                  title="Default permissions"
                  hint={`@everyone · applies to all members${known.everyone.customized ? " · changed" : ""}`}
                  onClick={() =>
                    dialog.show((close) => <EveryonePermissionsDialog orgId={orgId} onClose={close} />)
                  }
                >
                  <ChevronRight className="turns" size={18} aria-hidden />
                </ButtonSetting>
              </Card>
            )}
            <BaseRoles roles={known.baseRoles} />
            <ActiveRoles {...parts} answer={known} withOrder={withOrder} />
            <ArchivedRoles {...parts} roles={known.roles.filter(({ archived }) => archived)} />
          </>
        )}
      </Loaded>
      {dialog.ui}
    </PageFrame>
  );
}

/**
 * What a section needs to change something: the community's id, the page's dialog opener and the
 * page's shared action.
 */
interface PageParts {
  orgId: string;
  show: ShowDialog;
  action: Action;
}

interface ActiveRolesProps extends PageParts {
  answer: RolesAnswer;
  withOrder: boolean;
}

/**
 * Defined outside the components so that the list gets the same function on each render.
 * useRoleOrder also uses it to turn roles into the ids it moves.
 */
const keyOf = ({ id }: RoleRecord) => id;
const nameOf = ({ name }: RoleRecord) => name;

function ActiveRoles({ orgId, show, action, answer, withOrder }: ActiveRolesProps) {
  // Kept for as long as the answer is the same. useRoleOrder memoizes on this array and row
  // depends on its result, so a new array on each render would rebuild both.
  const roles = useMemo(() => activeRolesOf(answer), [answer]);
  const list = useRef<HTMLDivElement>(null);
  // Passing null in place of the roles switches ordering off without skipping the hook. The result
  // is then null too, which turns dragging off below and tells each row that it can't be moved.
  const order = useRoleOrder(orgId, withOrder ? roles : null, action);
  // A drop "into" a role is refused by returning false, since this list has no nesting; the other
  // places go to moveBeside. The last argument also asks for at least one role because the element
  // behind the ref is rendered only then.
  useDragReorder(
    list,
    (moved, target, place) => place !== "into" && order?.moveBeside(moved.id, target.id, place),
    order !== null && roles.length > 0,
  );
  // A null roleId opens the editor for a new role, and the template key is passed only in that
  // case. The callback stays the same between renders because row depends on it.
  const edit = useCallback(
    (roleId: string | null, template?: string) =>
      show((close) => <RoleEditorDialog orgId={orgId} roleId={roleId} template={template} onClose={close} />),
    [orgId, show],
  );
  const { me, templates } = answer;
  const { busy } = action;
  // Memoized so that the list gets a new row function only when something the rows show or call
  // has changed. Busy is among the dependencies: without it the rows would keep the value from
  // before the action started.
  const row = useCallback(
    (role: RoleRecord) => (
      <RoleRow
        role={role}
        order={order}
        busy={busy}
        onEdit={({ id }) => edit(id)}
        onPeople={({ id }) =>
          show((close) => <RoleHoldersDialog orgId={orgId} roleId={id} onClose={close} />)
        }
        onArchive={(asked) =>
          show((close) => <ArchiveRoleDialog orgId={orgId} role={asked} onClose={close} />)
        }
      />
    ),
    [orgId, order, busy, edit, show],
  );
  return (
    <Card
      title={`Roles - ${roles.length}`}
      sub={
        roles.length === 0 &&
        "None yet. A role grants exactly what it lists, for example a Moderator who manages channels."
      }
      actions={
        me.canManage && (
          <MenuButton
            label="Create role"
            className="button small"
            entries={[
              { label: "Blank role", onSelect: () => edit(null) },
              templates.length > 0 && [
                "separator",
                { heading: "Start from" },
                ...templates.map(({ key, name }) => ({ label: name, onSelect: () => edit(null, key) })),
              ],
            ]}
          >
            <Plus size={14} aria-hidden />
            Create role
          </MenuButton>
        )
      }
    >
      {roles.length > 0 && (
        <div ref={list} className="roles-page-list">
          <LongList
            label="Roles"
            items={roles}
            keyOf={keyOf}
            nameOf={nameOf}
            row={row}
            rowHeight="52px"
            isArranged
          />
        </div>
      )}
    </Card>
  );
}

/** Moves are made in the order that the service has by then, so that nobody undoes what somebody else has moved. */
function useRoleOrder(orgId: string, roles: readonly RoleRecord[] | null, { run }: Action): RoleOrder | null {
  const engine = useEngine();
  return useMemo(() => {
    // No roles to order means no order at all, which callers test for with null. An empty array is
    // different: it gives an order whose first and last are undefined.
    if (!roles) return null;
    // Takes the move as a function and not as a finished list, because it is applied more than
    // once: first to the order on screen, then to the order the service has. A finished list from
    // the screen would overwrite what somebody else did in between.
    const change = (roleId: string, move: (ids: readonly string[]) => string[]) => {
      // Compares the ids as joined text. For a, b, c a move that gives a, c, b compares "a,c,b"
      // with "a,b,c" and counts; one that gives a, b, c again doesn't.
      const isMoved = (ids: readonly string[]) => move(ids).join() !== ids.join();
      // A move that changes nothing on screen, such as dropping a role where it already is, ends
      // here without a request or an announcement.
      if (!isMoved(roles.map(keyOf))) return;
      void run(async () => {
        const moved = await onceMoreIfStale(async () => {
          // The reload belongs inside the repeated function: a second try needs the new order and
          // its new orderRev, or it would send the same stale revision again.
          const latest = await knownRoles(engine).reload(orgId);
          const ids = activeRolesOf(latest).map(keyOf);
          // The ids and orderRev come from the same answer and must stay together, since the
          // revision says which order the move was made in. If the latest order already has the
          // role in the wanted place, nothing is saved.
          if (isMoved(ids)) await saveRoleOrder(engine, orgId, move(ids), latest.orderRev);
          return move(ids);
        });
        // Runs after the save, so the page shows the order that was stored. If the save fails, the
        // exception skips both this reload and the announcement.
        await reloadRoles(engine, orgId);
        // Looked up in the roles from when the move was made; the name is only for the
        // announcement, while the position comes from the order just saved.
        const name = roles.find(({ id }) => id === roleId)?.name;
        announcePlace(moved.indexOf(roleId), moved.length, name);
      });
    };
    // The ids at both ends, for rows to compare themselves with. With a single role, first and
    // last are the same id.
    return {
      first: roles[0]?.id,
      last: roles.at(-1)?.id,
      move: (roleId, offset) => change(roleId, (ids) => moveByOffset(ids, roleId, offset)),
      moveBeside: (roleId, targetId, place) =>
        change(roleId, (ids) => moveItemBeside(ids, roleId, targetId, place)),
    };
  }, [engine, orgId, roles, run]);
}

/**
 * Takes neither an action nor a dialog because nothing here can be changed. It shows how many
 * permissions a role has, not which ones.
 */
function BaseRoles({ roles }: { roles: RolesAnswer["baseRoles"] }) {
  return (
    <Card title="Base roles" sub="Every member has one. They can't be changed; custom roles add to them.">
      <dl className="roles-page-base">
        {roles.map(({ key, name, memberCount, permissions }) => (
          <div key={key}>
            <dt>{name}</dt>
            <dd>
              <span>{pluralize(memberCount, "person", "people")} ·</span>{" "}
              <span>{permissions.length} permissions</span>
            </dd>
          </div>
        ))}
      </dl>
    </Card>
  );
}

/**
 * Deleting needs canEdit, while restoring needs canHandOn as well, because a restored role grants
 * its powers to its holders again.
 */
function ArchivedRoles({ orgId, show, action, roles }: PageParts & { roles: readonly RoleRecord[] }) {
  const engine = useEngine();
  // The card disappears when nothing is archived. This return must come after useEngine, as a hook
  // below it would be skipped whenever the list is empty.
  if (roles.length === 0) return null;
  // Clears the archived flag and then reloads, which moves the role from this card to the active
  // ones. Both steps run in the page's action, so the buttons stay disabled until the reload is
  // done.
  const restore = (role: RoleRecord) =>
    void action.run(async () => {
      await updateRole(engine, role, { archived: false });
      await reloadRoles(engine, orgId);
    });
  return (
    <Card
      title="Archived roles"
      sub="They grant nothing; their holders keep them in case a role is restored."
    >
      <SettingList>
        {roles.map((role) => (
          <Setting key={role.id} title={role.name}>
            {role.canEdit && (
              <>
                {role.canHandOn && (
                  <button
                    type="button"
                    className="button secondary small"
                    aria-label={`Restore ${role.name}`}
                    disabled={action.busy}
                    onClick={() => restore(role)}
                  >
                    Restore
                  </button>
                )}
                <button
                  type="button"
                  className="icon-button"
                  aria-label={`Delete ${role.name}`}
                  disabled={action.busy}
                  onClick={() =>
                    show((close) => <DeleteRoleDialog orgId={orgId} role={role} onClose={close} />)
                  }
                >
                  <Trash2 size={18} aria-hidden />
                </button>
              </>
            )}
          </Setting>
        ))}
      </SettingList>
    </Card>
  );
}
