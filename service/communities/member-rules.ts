/** Who may do what to another member. Nobody without a higher place touches those who look after the community. */
import type { BaseRole } from "./records";
import type { Rights } from "./rights";

interface Actor {
  role: BaseRole;
  rights: Rights;
}

export interface MemberSubject {
  role: BaseRole;
  isSelf: boolean;
  /** How many owners there are: the last one stays. */
  owners: number;
}

const isBasic = (role: BaseRole) => role === "MEMBER" || role === "GUEST";

export function mayChangeRole(
  actor: Actor,
  { role, isSelf, owners }: MemberSubject,
  next: BaseRole,
): boolean {
  if (role === "OWNER" && owners <= 1) return next === "OWNER";
  if (actor.role === "OWNER" || role === next) return true;
  const stepsDown = isSelf && role === "ADMIN";
  return isBasic(next) && (stepsDown || (isBasic(role) && !isSelf && actor.rights.has("members.roles")));
}

export function mayRemove(actor: Actor, { role, owners }: MemberSubject): boolean {
  if (role === "OWNER" && owners <= 1) return false;
  return actor.role === "OWNER" || (isBasic(role) && actor.rights.has("members.remove"));
}

export function mayEditTitle(actor: Actor, { role, isSelf }: MemberSubject): boolean {
  return isSelf || actor.role === "OWNER" || (isBasic(role) && actor.rights.has("members.titles"));
}

export function mayEditNickname({ role: own, rights }: Actor, { role, isSelf }: MemberSubject): boolean {
  if (isSelf) return own === "OWNER" || rights.has("members.nickname");
  return rights.has("members.nicknames") && (isBasic(role) || own === "OWNER");
}
