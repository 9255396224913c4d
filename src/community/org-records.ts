/** A community as its members' screens see it beyond its record in the state: what the user may do, and who is in it. */
import * as v from "valibot";
import { Org } from "../../contract/communities/community-records";
import { UserSummary } from "../../contract/people/people-records";
import { integer, orNull, record, shownName } from "../../contract/reading/record";

const flag = v.optional(v.boolean(), false);
const place = record({ id: v.string(), name: shownName, canManage: flag });

/** Worked out by the service. Here it only decides what is offered. */
export const OrgPermissions = record({
  isOwner: flag,
  /** The keys of all that the user may do. */
  effective: v.optional(v.array(v.string()), []),
  canManageOrg: flag,
  canInvite: flag,
  canCreateChannels: flag,
  canManageChannels: flag,
  canBan: flag,
  canAssignRoles: flag,
  canViewDirectory: flag,
  canViewRoles: flag,
  canViewAudit: flag,
  canViewUsage: flag,
  canTransferOwnership: flag,
  canLeave: v.optional(v.boolean(), true),
});
export type OrgPermissions = v.InferOutput<typeof OrgPermissions>;

export const CategoryRecord = record({
  id: v.string(),
  name: shownName,
  position: v.optional(integer, 0),
  channelCount: v.optional(integer, 0),
  canManage: flag,
  canCreateChannels: flag,
});

export const OrgDetail = record({
  org: Org,
  permissions: OrgPermissions,
  branches: v.optional(v.array(place), []),
  teams: v.optional(v.array(place), []),
  categories: v.optional(v.array(CategoryRecord), []),
  stats: v.optional(record({ members: v.optional(integer, 0), channels: v.optional(integer, 0) })),
  /** The user's own, without the base role. */
  myRoles: v.optional(v.array(record({ id: v.string() })), []),
});
export type OrgDetail = v.InferOutput<typeof OrgDetail>;

export const MemberRole = record({
  id: v.string(),
  name: shownName,
  color: orNull(v.string()),
  /** The second colour of a name that fades from one to the other. */
  color2: orNull(v.string()),
  /** Its holders stand in a group of their own. */
  hoist: flag,
  position: v.optional(v.number()),
});
export type MemberRole = v.InferOutput<typeof MemberRole>;

export const MemberRecord = record({
  ...UserSummary.entries,
  nickname: orNull(v.string()),
  title: orNull(v.string()),
  /** When a guest leaves. */
  expiresAt: orNull(v.number()),
  timeoutUntil: orNull(v.number()),
  customRoles: v.optional(v.array(MemberRole), []),
  /** Whether the user may act on them, as far as their powers say. */
  answersToMe: v.optional(v.boolean(), true),
});
export type MemberRecord = v.InferOutput<typeof MemberRecord>;
