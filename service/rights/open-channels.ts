/** Which channels are for everybody. What is said elsewhere stays there, whoever would carry it out. */
import type { Service } from "../service";
import type { Capability } from "./capabilities";
import { withoutAllowed } from "./named-rules";
import type { ChannelSettings, ConversationRecord, OrgRecord, Overwrite } from "./records";
import { communityRights, type Holder, mayView, type Rights, rightsWithin } from "./rights";
import { everyonePermissions, inheritedBy, type Standing } from "./standing";
import { orgTables } from "./tables";

/** Whether every new member sees a channel, without any role. The outer of two levels of rules comes first. */
export function isOpenUnder(
  everyone: readonly Capability[],
  kind: ChannelSettings["kind"],
  levels: readonly (readonly Overwrite[])[],
): boolean {
  return isOpenFor(newcomerWith(everyone), kind, levels);
}

function newcomerWith(everyone: readonly Capability[]): Holder & { rights: Rights } {
  const newcomer = { userId: "", role: "MEMBER", roles: [] } as const;
  return { ...newcomer, rights: communityRights(newcomer, everyone) };
}

function isOpenFor(
  holder: Holder & { rights: Rights },
  kind: ChannelSettings["kind"],
  levels: readonly (readonly Overwrite[])[],
): boolean {
  return mayView({ kind, overwrites: levels.flat() }, holder, rightsUnder(holder, levels), undefined);
}

function rightsUnder(holder: Holder & { rights: Rights }, levels: readonly (readonly Overwrite[])[]): Rights {
  return levels.reduce((held, overwrites) => rightsWithin(held, holder, overwrites), holder.rights);
}

/** Whether a member sees a channel also when nothing there names them: by their place or a role, or with everybody. */
export function isOpenToMember(service: Service, standing: Standing, channel: ChannelSettings): boolean {
  const levels = [inheritedBy(orgTables(service), channel), channel.overwrites];
  const unnamed = levels.map((overwrites) => withoutAllowed(overwrites, (id) => id === standing.userId));
  return isOpenFor(standing, channel.kind, unnamed);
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

/** Whether every new member also reads what was said there before. */
export function isPastOpenToAll(service: Service, conversation: ConversationRecord): boolean {
  const { orgId, channel } = conversation;
  const tables = orgTables(service);
  const org = orgId === null ? undefined : tables.orgs.get(orgId);
  if (!org || !channel || !isOpenToNewcomers(tables, org, channel)) return false;
  const levels = [inheritedBy(tables, channel), channel.overwrites];
  return rightsUnder(newcomerWith(everyonePermissions(org)), levels).has("messages.history");
}
