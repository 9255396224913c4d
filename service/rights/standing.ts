/** Where one person stands in their communities, looked up once for as long as a request is answered. */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { Capability } from "./capabilities";
import type {
  ChannelSettings,
  ConversationRecord,
  MemberRecord,
  OrgMemberRecord,
  OrgRecord,
  Overwrite,
  RoleRecord,
} from "./records";
import {
  communityRights,
  type Holder,
  inheritedOverwrites,
  mayView,
  type Rights,
  rightsWithin,
  STANDARD_PERMISSIONS,
} from "./rights";
import { lostRights } from "./sanctions";
import { orgTables } from "./tables";

export interface Standing extends Holder {
  org: OrgRecord;
  member: OrgMemberRecord;
  roles: readonly RoleRecord[];
  rights: Rights;
}

export function orgMemberId(orgId: string, userId: string): string {
  return `${orgId}:${userId}`;
}

export class Standings {
  private readonly tables;
  private readonly known = new Map<string, Standing | null>();
  private readonly inCategories = new Map<string, Rights>();

  constructor(
    private readonly service: Service,
    private readonly userId: string,
  ) {
    this.tables = orgTables(service);
  }

  /** Null for who isn't a member. */
  in(orgId: string): Standing | null {
    const known = this.known.get(orgId);
    if (known !== undefined) return known;
    const org = this.tables.orgs.get(orgId);
    const member = org && this.tables.members.get(orgMemberId(orgId, this.userId));
    const isOver = member?.expiresAt != null && member.expiresAt <= this.service.now();
    const standing = org && member && !isOver ? standingOf(this.service, org, member) : null;
    this.known.set(orgId, standing);
    return standing;
  }

  /** The rights in a channel. Channels that decide nothing for themselves share those of their category. */
  at({ orgId, channel }: ConversationRecord): Rights {
    const standing = orgId === null ? null : this.in(orgId);
    if (!standing || !channel) return new Set();
    const inCategory = this.inCategory(standing, channel);
    return rightsWithin(inCategory, standing, channel.overwrites);
  }

  private inCategory(standing: Standing, channel: ChannelSettings): Rights {
    const key = `${standing.org.id} ${channel.categoryId} ${channel.kind === "PRIVATE"}`;
    const known = this.inCategories.get(key);
    if (known) return known;
    const rights = rightsWithin(standing.rights, standing, inheritedBy(this.tables, channel));
    this.inCategories.set(key, rights);
    return rights;
  }

  /** Whoever isn't in the channel has no record there. */
  sees(conversation: ConversationRecord, member: Pick<MemberRecord, "wayIn"> | undefined): boolean {
    const { orgId, channel } = conversation;
    const standing = orgId === null ? null : this.in(orgId);
    if (!standing || !channel) return false;
    const overwrites = [...inheritedBy(this.tables, channel), ...channel.overwrites];
    return mayView({ kind: channel.kind, overwrites }, standing, this.at(conversation), member);
  }
}

/** What its category gives a channel. */
export function inheritedBy(
  { categories }: Pick<ReturnType<typeof orgTables>, "categories">,
  channel: ChannelSettings,
): readonly Overwrite[] {
  const category = channel.categoryId === null ? undefined : categories.get(channel.categoryId);
  return inheritedOverwrites(channel, category?.overwrites ?? []);
}

export function standingOf(service: Service, org: OrgRecord, member: OrgMemberRecord): Standing {
  const { userId, role } = member;
  const lost = lostRights(service, org.id, userId);
  const holder = { userId, role, roles: rolesOf(service, member), lost };
  return { ...holder, org, member, rights: communityRights(holder, everyonePermissions(org)) };
}

/** The custom ones, as long as they aren't archived. */
export function rolesOf(service: Service, { roleIds }: Pick<OrgMemberRecord, "roleIds">): RoleRecord[] {
  const table = orgTables(service).roles;
  return roleIds.flatMap((id) => table.get(id) ?? []).filter(({ archived }) => !archived);
}

export function everyonePermissions({ everyone }: OrgRecord): readonly Capability[] {
  return everyone?.permissions ?? STANDARD_PERMISSIONS;
}

/** To strangers a community doesn't exist. */
export function standingIn(service: Service, orgId: string, userId: string): Standing {
  const standing = new Standings(service, userId).in(orgId);
  if (!standing) throw new ApiFailure(404, "not_found", "That community isn't available to you.");
  return standing;
}

export function demand(rights: Rights, capability: Capability, message: string): void {
  if (!rights.has(capability)) throw new ApiFailure(403, "forbidden", message);
}
