/** The people whom a front page names. */
import type { LobbyView } from "../../contract/communities/lobby-records";
import { describePerson } from "../people/describe";
import { onlineIds } from "../people/presence";
import { keepsOrder } from "../rights/rights";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import type { Visitor } from "./visitor";

/**
 * The cut comes after sorting by badge, so moderators are the first to be left out.
 */
const MOST_LEADERS = 20;

type Badge = LobbyView["whoRunsIt"][number]["badge"];

/**
 * Keeps the order of the ids given and skips those without a user, so the result can be shorter
 * than the list.
 */
export function describePeople(service: Service, userIds: readonly string[], viewerId: string) {
  return userIds.flatMap((userId) => {
    const user = service.users.get(userId);
    if (!user) return [];
    const { id, username, displayName, avatarColor, photoRev } = describePerson(service, user, viewerId);
    return { id, username, displayName, avatarColor, photoRev };
  });
}

/** Owners and admins, and those whose roles let them keep order. What everybody's role gives makes nobody a moderator. */
export function describeLeaders(service: Service, { org, userId: viewerId }: Visitor) {
  const { roles, membersOf, holdersOf } = orgTables(service);
  // A map keeps the order in which people were first put in. That is the order on the page:
  // owners, then admins, then moderators by the position of their role.
  const badges = new Map<string, Badge>();
  for (const [role, badge] of [
    ["OWNER", "owner"],
    ["ADMIN", "admin"],
  ] as const) {
    for (const { userId } of membersOf.list({ orgId: org.id, role })) badges.set(userId, badge);
  }
  const keeping = roles
    .listBy("orgId", org.id)
    .filter(({ archived, autoAssign, permissions }) => {
      // A role that is given out automatically doesn't count, whatever it permits.
      return !archived && autoAssign.mode === "none" && keepsOrder({ rights: new Set(permissions) });
    })
    .sort((one, other) => one.position - other.position);
  for (const { userId } of keeping.flatMap(({ id }) => holdersOf.list({ roleId: id }))) {
    // Without this check an owner who also holds such a role would be shown as a moderator.
    if (!badges.has(userId)) badges.set(userId, "mod");
  }
  // Cut before the users are looked up, so somebody missing leaves a gap that the next in line
  // doesn't fill.
  const shown = describePeople(service, [...badges.keys()].slice(0, MOST_LEADERS), viewerId);
  return shown.map((user) => ({ user, badge: badges.get(user.id) }));
}

export function countOnline(service: Service, orgId: string): number {
  const { members } = orgTables(service);
  // Starts from everybody online in the service and keeps those with a membership here.
  return onlineIds(service).filter((userId) => members.get(orgMemberId(orgId, userId))).length;
}
