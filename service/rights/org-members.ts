/** Who is in a community, how all of them are told of a change, and how somebody leaves. */
import { isDeepStrictEqual } from "node:util";
import type { Service } from "../service";
import { memberId } from "./access";
import type { Capability } from "./capabilities";
import { channelWithout, type IsOut, withoutAllowed } from "./named-rules";
import type { BaseRole, ConversationRecord } from "./records";
import { orgMemberId } from "./standing";
import { orgTables, placeTables } from "./tables";

export function memberIdsOfOrg(
  service: Service,
  orgId: string,
  withRole: { role?: BaseRole } = {},
): string[] {
  const start = orgMemberId(orgId, "").length;
  return orgTables(service)
    .membersOf.ids({ orgId, ...withRole })
    .map((id) => id.slice(start));
}

/** Whom their place in the community or a role of their own lets do one of these things. */
export function memberIdsWith(
  service: Service,
  orgId: string,
  capabilities: readonly Capability[],
): string[] {
  const { membersOf, roles, holdersOf } = orgTables(service);
  const leaders = (["OWNER", "ADMIN"] as const).flatMap((role) => membersOf.list({ orgId, role }));
  const holders = roles
    .listBy("orgId", orgId)
    .filter(({ archived, permissions }) => !archived && capabilities.some((key) => permissions.includes(key)))
    .flatMap(({ id }) => holdersOf.list({ roleId: id }));
  return [...leaders, ...holders].map(({ userId }) => userId);
}

/** Everybody's pages ask for the community and its channels again. */
export function announceOrg(service: Service, orgId: string): void {
  service.realtime.sendToUsers(memberIdsOfOrg(service, orgId), { t: "org.updated" });
}

export function channelsIn(service: Service, orgId: string): ConversationRecord[] {
  return placeTables(service).channelsOf.list({ orgId });
}

/** Direct conversations and groups stay. */
export function leaveOrg(service: Service, orgId: string, userId: string): void {
  const { orgs, members, holders } = orgTables(service);
  const member = members.get(orgMemberId(orgId, userId));
  if (!member) return;
  service.store.together(() => {
    for (const roleId of member.roleIds) holders.remove(`${roleId}:${userId}`);
    members.remove(member.id);
    const everyone = orgs.get(orgId)?.everyone;
    if (everyone?.taken?.by === userId) orgs.update(orgId, { everyone: { ...everyone, taken: undefined } });
    const { channelsOf, members: channelMembers } = placeTables(service);
    for (const id of channelsOf.ids({ orgId })) channelMembers.remove(memberId(id, userId));
    endRules(service, orgId, (id) => id === userId);
  });
}

/** For people who aren't in the community any more. */
function endRules(service: Service, orgId: string, isOut: IsOut): void {
  const { categories } = orgTables(service);
  for (const { id, overwrites } of categories.listBy("orgId", orgId)) {
    const left = withoutAllowed(overwrites, isOut);
    if (!isDeepStrictEqual(left, overwrites)) categories.update(id, { overwrites: left });
  }
  for (const { id, channel } of channelsIn(service, orgId)) {
    const left = channel && channelWithout(channel, isOut);
    if (!isDeepStrictEqual(left, channel)) placeTables(service).conversations.update(id, { channel: left });
  }
}

export function countPeople(
  service: Service,
  orgId: string,
  withRole: { role?: BaseRole } = {},
  range: { after?: { joinedAt: number } } = {},
): number {
  const { membersOf, botsOf } = orgTables(service);
  const all = membersOf.count({ orgId, ...withRole }, range);
  return all - botsOf.count({ orgId, isBot: true, ...withRole }, range);
}
