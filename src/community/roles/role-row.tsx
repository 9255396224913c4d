/** A role in the list of a community's roles: it opens its editor, and can be moved, given and archived. */
import { Archive, ArrowDown, ArrowUp, GripVertical, Users } from "lucide-react";
import type { RoleRecord } from "../../../contract/communities/role-records";
import { pluralize } from "../../i18n/pluralize";
import { StyledName } from "../../people/look/user-name";
import { RoleDot } from "./role-colors";
import "./role-row.css";

interface RoleRowProps {
  role: RoleRecord;
  /** Null where the order can't be changed. */
  order: RoleOrder | null;
  busy: boolean;
  onEdit: (role: RoleRecord) => void;
  onPeople: (role: RoleRecord) => void;
  onArchive: (role: RoleRecord) => void;
}

/**
 * How the page lends its order to the rows. "first" and "last" are the ids at the two ends and are
 * undefined where there are none. An offset of -1 is one place up and 1 is one place down, while
 * moveBeside names a neighbour and a side of it.
 */
export interface RoleOrder {
  first: string | undefined;
  last: string | undefined;
  move: (roleId: string, offset: number) => void;
  moveBeside: (roleId: string, targetId: string, place: "before" | "after") => void;
}

/**
 * Without an order the grip, the arrows and the data-drag mark go together, so a row is either
 * movable by each means or by none. While busy, the arrows and Archive are disabled, but the role
 * can still be opened and its people seen. Archive is offered only for a role that one may both
 * edit and hand on.
 */
export function RoleRow({ role, order, busy, onEdit, onPeople, onArchive }: RoleRowProps) {
  const { id, name, color, extras, canEdit, canHandOn } = role;
  // An arrow at the end of the list is only marked with aria-disabled and can still be pressed, so
  // order.move is called for a step past the end and has to cope with it. A real "disabled" would
  // take the focus from somebody who is moving the role by keyboard. The "|| undefined" leaves the
  // attribute out where it doesn't apply.
  return (
    <div className="role-row" data-drag={order ? id : undefined}>
      {order && <GripVertical className="role-row-grip" size={14} aria-hidden />}
      <RoleDot color={color} extras={extras} />
      <button type="button" className="role-row-open two-lines" onClick={() => onEdit(role)}>
        <strong>
          <StyledName
            name={name}
            roleColor={color}
            roleColor2={extras?.color2}
            className="ellipsis"
            hideBadge
          />
        </strong>
        <small>{describeRole(role)}</small>
      </button>
      <span className="role-row-tools" data-no-drag>
        {order && (
          <>
            <button
              type="button"
              className="icon-button role-row-step"
              aria-label={`Move ${name} up`}
              disabled={busy}
              // Not "disabled": whoever has moved the role there goes on from it.
              aria-disabled={id === order.first || undefined}
              onClick={() => order.move(id, -1)}
            >
              <ArrowUp size={18} aria-hidden />
            </button>
            <button
              type="button"
              className="icon-button role-row-step"
              aria-label={`Move ${name} down`}
              disabled={busy}
              aria-disabled={id === order.last || undefined}
              onClick={() => order.move(id, 1)}
            >
              <ArrowDown size={18} aria-hidden />
            </button>
          </>
        )}
        <button
          type="button"
          className="icon-button"
          aria-label={`People with ${name}`}
          onClick={() => onPeople(role)}
        >
          <Users size={18} aria-hidden />
        </button>
        {canEdit && canHandOn && (
          <button
            type="button"
            className="icon-button"
            aria-label={`Archive ${name}`}
            disabled={busy}
            onClick={() => onArchive(role)}
          >
            <Archive size={18} aria-hidden />
          </button>
        )}
      </span>
    </div>
  );
}

/**
 * Granted powers are counted even at 0, but restrictions and automatic giving are named only where
 * there are some. After the number of people, a role with 2 powers and 1 restriction reads "2
 * granted · 1 restricted", and one with neither reads "0 granted".
 */
function describeRole({ memberCount, permissions, denies, extras }: RoleRecord): string {
  // A role may come without extras, and then nobody gets it automatically.
  const isAutomatic = extras !== undefined && extras.autoAssign.mode !== "none";
  return [
    pluralize(memberCount, "person", "people"),
    `${permissions.length} granted`,
    ...(denies.length > 0 ? [`${denies.length} restricted`] : []),
    ...(isAutomatic ? ["given automatically"] : []),
  ].join(" · ");
}
