/** The tables of communities, with the ways in which they are read. */
import type { Service } from "../service";
import type {
  ActivityRecord,
  CategoryRecord,
  InvitationRecord,
  OrgMemberRecord,
  OrgRecord,
  RoleHolderRecord,
  RoleRecord,
} from "./records";

export function communityTables({ store }: Service) {
  const members = store.largeTable<OrgMemberRecord>("org_members");
  const holders = store.largeTable<RoleHolderRecord>("role_holders");
  const invitations = store.largeTable<InvitationRecord>("invitations");
  const activity = store.largeTable<ActivityRecord>("activity");
  return {
    orgs: store.table<OrgRecord>("orgs"),
    roles: store.table<RoleRecord>("roles"),
    categories: store.table<CategoryRecord>("categories"),
    members,
    membersOf: members.index("orgId", "role", "joinedAt"),
    orgsOf: members.index("userId", "joinedAt"),
    /** Only guests have an end. */
    endingMembers: members.index("expiresAt"),
    holders,
    holdersOf: holders.index("roleId", "assignedAt"),
    invitations,
    invitationsByCode: invitations.index("code"),
    invitationsOf: invitations.index("orgId", "createdAt"),
    activity,
    activityOf: activity.index("orgId", "id"),
    activityOfKind: activity.index("orgId", "subject", "id"),
    activityOfActor: activity.index("orgId", "actorId", "id"),
  };
}
