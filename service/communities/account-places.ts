/** The communities of an account: its workspaces while it lasts, and what becomes of them when it ends. */
import { leaveGroup } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import type { Service } from "../service";
import { announceOrg, countRole, leaveOrg } from "./membership";
import { Standings } from "./standing";
import { communityTables } from "./tables";

export function workspacesOf(service: Service, userId: string) {
  const standings = new Standings(service, userId);
  return communityTables(service)
    .orgsOf.list({ userId })
    .flatMap(({ orgId }) => standings.in(orgId) ?? [])
    .map(({ org: { id, name }, role }) => ({ id, kind: "organization", name, role }));
}

/** Nobody else could look after these. */
export function ownedAlone(service: Service, userId: string): { name: string }[] {
  const owned = workspacesOf(service, userId).filter(({ role }) => role === "OWNER");
  return owned.filter(({ id }) => countRole(service, id, "OWNER") === 1).map(({ name }) => ({ name }));
}

/** Direct conversations stay with the people on the other side. */
export function leaveEverything(service: Service, userId: string): void {
  for (const { orgId } of communityTables(service).orgsOf.list({ userId })) {
    leaveOrg(service, orgId, userId);
    announceOrg(service, orgId);
  }
  for (const { conversationId } of conversationTables(service).placesOf.list({ userId, type: "GROUP" })) {
    leaveGroup(service, conversationId, userId);
  }
}
