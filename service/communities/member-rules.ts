/** Who may do what to another member, who has to answer to them for it. */
import { answersTo, type Leader } from "../rights/rank";
import type { BaseRole } from "../rights/records";
import type { Holder } from "../rights/rights";

/**
 * `role` and `roles` feed the rank comparison in `answersTo`; `isSelf` tells whether actor and
 * subject are the same person.
 */
export interface MemberSubject extends Pick<Holder, "role" | "roles"> {
  isSelf: boolean;
  /** How many owners there are: the last one stays. */
  owners: number;
}

const isBasic = (role: BaseRole) => role === "MEMBER" || role === "GUEST";

export function mayChangeRole(actor: Leader, subject: MemberSubject, next: BaseRole): boolean {
  const { role, isSelf, owners } = subject;
  // With one owner left, the sole accepted value is OWNER itself, which changes nothing. This
  // comes first because the next line would let an owner do anything.
  if (role === "OWNER" && owners <= 1) return next === "OWNER";
  if (actor.role === "OWNER" || role === next) return true;
  const stepsDown = isSelf && role === "ADMIN";
  // Acting on oneself is excluded here, so `members.roles` can't be used to raise one's own role.
  const mayMove = !isSelf && actor.rights.has("members.roles") && answersTo(subject, actor);
  return isBasic(next) && (stepsDown || mayMove);
}

export function mayRemove(actor: Leader, subject: MemberSubject): boolean {
  if (subject.role === "OWNER" && subject.owners <= 1) return false;
  return actor.rights.has("members.remove") && answersTo(subject, actor);
}

export function mayEditTitle(actor: Leader, subject: MemberSubject): boolean {
  return subject.isSelf || (actor.rights.has("members.titles") && answersTo(subject, actor));
}

export function mayEditNickname(actor: Leader, subject: MemberSubject): boolean {
  // One's own nickname needs `members.nickname`; somebody else's needs the plural
  // `members.nicknames` and a higher rank.
  if (subject.isSelf) return actor.rights.has("members.nickname");
  return actor.rights.has("members.nicknames") && answersTo(subject, actor);
}
