/** Finding people by what they are called in communities. */
import type { textFinder } from "../../contract/text/searching";
import type { OrgMemberRecord } from "../rights/records";
import { keepsOrder } from "../rights/rights";
import { Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { blockersOf } from "./block-records";

type Finder = ReturnType<typeof textFinder>;

export function findNicknamed(
  service: Service,
  orgId: string,
  isNamed: Finder,
  /** Whose nicknames the searcher doesn't see. */
  unseen: ReadonlySet<string>,
): OrgMemberRecord[] {
  return orgTables(service)
    .nicknamed.list({ orgId }, { after: { nickname: "" } })
    .filter(({ userId, nickname }) => !unseen.has(userId) && isNamed(nickname));
}

/** By user: what they are called in a community whose members the searcher may look through. */
export function nicknamesSeenBy(
  service: Service,
  viewerId: string,
  isNamed: Finder,
): ReadonlyMap<string, string> {
  const standings = new Standings(service, viewerId);
  const blockers = blockersOf(service, viewerId);
  const found = orgTables(service)
    .orgsOf.list({ userId: viewerId })
    .flatMap(({ orgId }) => {
      const rights = standings.in(orgId)?.rights;
      if (!rights?.has("members.view")) return [];
      return findNicknamed(service, orgId, isNamed, keepsOrder({ rights }) ? new Set() : blockers);
    });
  return new Map(found.map(({ userId, nickname }) => [userId, nickname ?? ""]));
}
