/**
 * Roles that somebody has taken from people by hand, or that these have given up. What gives roles by itself doesn't bring
 * them back: it takes somebody who gives the role again, or who asks for it anew. It stands apart from the members, so that
 * nobody gets rid of it by leaving and coming back.
 */
import type { Service } from "../service";
import { tableSet } from "../store/table-set";
import type { RoleRecord } from "./records";

interface TakenRoleRecord {
  /** The role's and the user's. */
  id: string;
  orgId: string;
  roleId: string;
  userId: string;
}

export const takenRoleTables = tableSet((store) => {
  const taken = store.largeTable<TakenRoleRecord>("taken_roles");
  return {
    taken,
    takenIn: taken.index("orgId"),
    takenOf: taken.index("userId"),
    takenAs: taken.index("roleId"),
  };
});

const idOf = (roleId: string, userId: string) => `${roleId}:${userId}`;

export function noteTaken(service: Service, { id: roleId, orgId }: RoleRecord, userId: string): void {
  takenRoleTables(service).taken.put({ id: idOf(roleId, userId), orgId, roleId, userId });
}

export function noteGiven(service: Service, roleId: string, userId: string): void {
  takenRoleTables(service).taken.remove(idOf(roleId, userId));
}

export function wasTaken(service: Service, roleId: string, userId: string): boolean {
  return takenRoleTables(service).taken.get(idOf(roleId, userId)) !== undefined;
}
