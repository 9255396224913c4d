/** The role that everybody has in a community, and who may change whose. */
import { entryOf } from "../../../contract/reading/entry-of";

/**
 * roleChoicesFor filters this list, so its order is also the order in which choices are offered.
 */
export const BASE_ROLES = ["OWNER", "ADMIN", "MEMBER", "GUEST"] as const;
export type BaseRole = (typeof BASE_ROLES)[number];

/**
 * MEMBER has no entry because getRoleLabel falls back to "Member", for it as for null and for
 * roles not listed here.
 */
const LABELS: Readonly<Record<string, string>> = {
  OWNER: "Owner",
  ADMIN: "Admin",
  GUEST: "Guest",
  MANAGER: "Manager",
  LEAD: "Lead",
};

export function getRoleLabel(role: string | null): string {
  return entryOf(LABELS, role ?? "") ?? "Member";
}

function isBasicRole(role: string | null): boolean {
  return role === "MEMBER" || role === "GUEST";
}

interface RoleHolder {
  role: string | null;
  isMe: boolean;
}

/** Somebody has to stay who looks after the community. */
function isLastOwner(role: string | null, owners: number): boolean {
  return role === "OWNER" && owners <= 1;
}

function canChangeRole(
  myRole: string | null,
  { role, isMe }: RoleHolder,
  target: BaseRole,
  owners: number,
): boolean {
  if (role === target) return true;
  // With one owner that owner's role is fixed, even for themselves; with two, either can be
  // changed.
  if (myRole === "OWNER") return !isLastOwner(role, owners);
  // Admins hand out MEMBER and GUEST only, and only to people with one of these, except that they
  // may step down themselves: an admin's own choices are MEMBER and GUEST, another admin's are
  // none.
  if (myRole !== "ADMIN" || !isBasicRole(target)) return false;
  return isBasicRole(role) || (isMe && role === "ADMIN");
}

export function roleChoicesFor(myRole: string | null, holder: RoleHolder, owners: number): BaseRole[] {
  return BASE_ROLES.filter(
    (target) => target !== holder.role && canChangeRole(myRole, holder, target, owners),
  );
}

export function canEditMemberTitle(myRole: string | null, { role, isMe }: RoleHolder): boolean {
  return isMe || myRole === "OWNER" || (myRole === "ADMIN" && isBasicRole(role));
}

export function canRemoveMember(myRole: string | null, role: string | null, owners: number): boolean {
  // Comes before the question of rights, so that not even an owner can remove the last owner.
  if (isLastOwner(role, owners)) return false;
  return myRole === "OWNER" || (myRole === "ADMIN" && isBasicRole(role));
}

export function inviteRoleChoices(myRole: string | null): BaseRole[] {
  return myRole === "OWNER" ? ["ADMIN", "MEMBER", "GUEST"] : ["MEMBER", "GUEST"];
}
