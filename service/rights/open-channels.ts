/** Which channels are for everybody. What is said elsewhere stays there, whoever would carry it out. */
import type { Service } from "../service";
import type { Capability } from "./capabilities";
import type { ChannelSettings, ConversationRecord, OrgRecord, Overwrite } from "./records";
import { communityRights, mayView, rightsWithin } from "./rights";
import { everyonePermissions, inheritedBy } from "./standing";
import { orgTables } from "./tables";

/** Whether every new member sees a channel, without any role. The outer of two levels of rules comes first. */
export function isOpenUnder(
  everyone: readonly Capability[],
  kind: ChannelSettings["kind"],
  levels: readonly (readonly Overwrite[])[],
): boolean {
  const newcomer = { userId: "", role: "MEMBER", roles: [] } as const;
  const rights = levels.reduce(
    (held, overwrites) => rightsWithin(held, newcomer, overwrites),
    communityRights(newcomer, everyone),
  );
  return mayView({ kind, overwrites: levels.flat() }, newcomer, rights, undefined);
}

export function isOpenToNewcomers(
  tables: Pick<ReturnType<typeof orgTables>, "categories">,
  org: OrgRecord,
  channel: ChannelSettings,
): boolean {
  const levels = [inheritedBy(tables, channel), channel.overwrites];
  return isOpenUnder(everyonePermissions(org), channel.kind, levels);
}

export function isOpenToAll(service: Service, { orgId, channel }: ConversationRecord): boolean {
  const tables = orgTables(service);
  const org = orgId === null ? undefined : tables.orgs.get(orgId);
  return org !== undefined && channel !== null && isOpenToNewcomers(tables, org, channel);
}
