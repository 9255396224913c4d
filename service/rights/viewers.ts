/** Which of many people see a channel. What those with the same roles may do is worked out once for all of them. */
import { memberSubject } from "../../contract/communities/rule-subjects";
import type { Service } from "../service";
import type { ChannelSettings, MemberRecord, OrgMemberRecord, OrgRecord, Overwrite } from "./records";
import { type Holder, mayView, type Rights, rightsWithin } from "./rights";
import { lostRights } from "./sanctions";
import { inheritedBy, type Standing, standingOf } from "./standing";
import { orgTables } from "./tables";

export function standingsOf(
  service: Service,
  org: OrgRecord,
  members: readonly OrgMemberRecord[],
): readonly Standing[] {
  const known = new Map<string, Standing>();
  return members.map((member) => {
    const { userId, role, roleIds } = member;
    const isLimited = lostRights(service, org.id, userId).length > 0;
    const key = isLimited ? userId : [role, ...roleIds].join(" ");
    const alike = known.get(key) ?? standingOf(service, org, member);
    known.set(key, alike);
    return { ...alike, userId, member };
  });
}

/** Whoever isn't in the channel has no record there. */
type Viewer = (standing: Standing, member: Pick<MemberRecord, "wayIn"> | undefined) => boolean;

export function viewerIn(service: Service, channel: ChannelSettings): Viewer {
  const levels = [inheritedBy(orgTables(service), channel), channel.overwrites];
  const place = { kind: channel.kind, overwrites: levels.flat() };
  const rightsOf = channelRights(levels);
  return (standing, member) => mayView(place, standing, rightsOf(standing), member);
}

function channelRights(levels: readonly (readonly Overwrite[])[]): (standing: Standing) => Rights {
  const named = new Set(levels.flat().map(({ subject }) => subject));
  const known = new Map<string, Rights>();
  return (standing) => {
    const key = holderKey(standing, named);
    const rights =
      known.get(key) ??
      levels.reduce<Rights>((held, overwrites) => rightsWithin(held, standing, overwrites), standing.rights);
    known.set(key, rights);
    return rights;
  };
}

function holderKey({ userId, role, roles }: Holder, named: ReadonlySet<string>): string {
  const own = named.has(memberSubject(userId)) ? userId : "";
  return [role, own, ...roles.map(({ id }) => id).sort()].join(" ");
}
