/**
 * Whether one person may reach another, asked on every road that leads to somebody. Who is blocked isn't told: what they
 * do seems done to them, or is refused for a reason that others are given as well.
 */
import type { Service } from "../service";
import { blockersOf, hasBlocked } from "./block-records";

export function mayReach(service: Service, userId: string, otherId: string): boolean {
  return !hasBlocked(service, otherId, userId);
}

/** For what takes both, such as a friendship. */
export function mayMeet(service: Service, userId: string, otherId: string): boolean {
  return mayReach(service, userId, otherId) && mayReach(service, otherId, userId);
}

/** Something that was said or done, maybe by a program for somebody. */
export interface Said {
  senderUserId: string;
  /** Whose words a program passes on, or who has asked it to speak. */
  saidFor?: string;
}

export function comesFrom(people: ReadonlySet<string>, { senderUserId, saidFor }: Said): boolean {
  return people.has(senderUserId) || (saidFor !== undefined && people.has(saidFor));
}

export function isDeafTo(service: Service, userId: string, { senderUserId, saidFor }: Said): boolean {
  return [senderUserId, saidFor].some((id) => id !== undefined && hasBlocked(service, userId, id));
}

/** The people who have blocked whoever says it. */
export function deafTo(service: Service, { senderUserId, saidFor }: Said): ReadonlySet<string> {
  const blockers = blockersOf(service, senderUserId);
  return saidFor === undefined ? blockers : new Set([...blockers, ...blockersOf(service, saidFor)]);
}
