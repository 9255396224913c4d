/**
 * Who answers to whom. Everybody answers to owners, and members to admins; among members it takes all the powers that the
 * other has been given. Nobody restricts, demotes or removes those who don't answer to them, whichever way they try.
 */
import { type Holder, leads, type Rights } from "./rights";

export interface Leader extends Pick<Holder, "role"> {
  rights: Rights;
}

export function answersTo(other: Pick<Holder, "role" | "roles">, leader: Leader): boolean {
  if (leader.role === "OWNER") return true;
  if (leads(other)) return false;
  const holdsAll = other.roles.every(({ permissions }) => permissions.every((key) => leader.rights.has(key)));
  return leads(leader) || holdsAll;
}
