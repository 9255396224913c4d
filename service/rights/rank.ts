/**
 * Who answers to whom. Everybody answers to owners, and members to admins; among members it takes all the powers that the
 * other has been given. Nobody restricts, demotes or removes those who don't answer to them, whichever way they try.
 */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { type Holder, leads, type Rights } from "./rights";
import { type Standing, Standings } from "./standing";

export interface Leader extends Pick<Holder, "role"> {
  rights: Rights;
}

export function answersTo(other: Pick<Holder, "role" | "roles">, leader: Leader): boolean {
  if (leader.role === "OWNER") return true;
  if (leads(other)) return false;
  const holdsAll = other.roles.every(({ permissions }) => permissions.every((key) => leader.rights.has(key)));
  return leads(leader) || holdsAll;
}

/** Refuses whoever wants to act on a member who doesn't answer to them. People may do with themselves what they want. */
export function checkAnswers(service: Service, actor: Standing, userId: string): void {
  const subject = new Standings(service, userId).in(actor.org.id);
  if (!subject || userId === actor.userId || answersTo(subject, actor)) return;
  throw new ApiFailure(403, "forbidden", "You can't do that to this member.");
}
