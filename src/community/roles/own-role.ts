/** What people take from a role that they have themselves, they lose, and perhaps with it the right to give it back. */
import type { Question } from "../../application/ui/dialogs/question";
import { useCommunityAccess, useIsLeader } from "../permissions/access";
import { type Powers, powersIn } from "./role-draft";

export const OWN_LOSS: Question = {
  title: "Take this from yourself?",
  text: "You have this role. Unless another one allows the same, you lose it, and somebody else may have to give it back.",
  confirm: "Take it from me",
  danger: true,
};

export function useDependsOn(orgId: string, roleId: string | undefined): boolean {
  const access = useCommunityAccess(orgId);
  const isLeader = useIsLeader(orgId);
  return !isLeader && roleId !== undefined && access?.myRoleIds.includes(roleId) === true;
}

export function takesPowers(before: Powers, after: Powers): boolean {
  const left = powersIn(after, "grants");
  const known = powersIn(before, "denies");
  return (
    powersIn(before, "grants").some((key) => !left.includes(key)) ||
    powersIn(after, "denies").some((key) => !known.includes(key))
  );
}
