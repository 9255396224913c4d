/** The communities of an account: each is a workspace of its own. */
import { countPeople } from "../rights/org-members";
import { Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

export function workspacesOf(service: Service, userId: string) {
  const standings = new Standings(service, userId);
  return orgTables(service)
    .orgsOf.list({ userId })
    .flatMap(({ orgId }) => standings.in(orgId) ?? [])
    .map(({ org: { id, name }, role }) => ({ id, kind: "organization", name, role }));
}

/** Nobody else could look after these. */
export function ownedAlone(service: Service, userId: string): { name: string }[] {
  const owned = workspacesOf(service, userId).filter(({ role }) => role === "OWNER");
  return owned
    .filter(({ id }) => countPeople(service, id, { role: "OWNER" }) === 1)
    .map(({ name }) => ({ name }));
}
