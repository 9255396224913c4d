import type { ChannelSettings, OrgRecord } from "./records";
import { communityRights, mayView, rightsWithin } from "./rights";
import { everyonePermissions, inheritedBy } from "./standing";
import type { orgTables } from "./tables";

/** Whether every new member sees the channel, without any role. */
export function isOpenToNewcomers(
  tables: Pick<ReturnType<typeof orgTables>, "categories">,
  org: OrgRecord,
  channel: ChannelSettings,
): boolean {
  const newcomer = { userId: "", role: "MEMBER", roles: [] } as const;
  const levels = [inheritedBy(tables, channel), channel.overwrites];
  const rights = levels.reduce(
    (held, overwrites) => rightsWithin(held, newcomer, overwrites),
    communityRights(newcomer, everyonePermissions(org)),
  );
  return mayView({ kind: channel.kind, overwrites: levels.flat() }, newcomer, rights, false);
}
