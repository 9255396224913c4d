/** The tables of communities and conversations, and of who is in them, with the ways in which they are read. */
import { tableSet } from "../store/table-set";
import type {
  ActivityRecord,
  CategoryRecord,
  ConversationRecord,
  MemberRecord,
  OrgMemberRecord,
  OrgRecord,
  OwnLaneRecord,
  RoleHolderRecord,
  RoleRecord,
} from "./records";

export const orgTables = tableSet((store) => {
  const members = store.largeTable<OrgMemberRecord>("org_members");
  const holders = store.largeTable<RoleHolderRecord>("role_holders");
  const activity = store.largeTable<ActivityRecord>("activity");
  return {
    orgs: store.table<OrgRecord>("orgs"),
    roles: store.table<RoleRecord>("roles"),
    categories: store.table<CategoryRecord>("categories"),
    members,
    membersOf: members.index("orgId", "role", "joinedAt"),
    botsOf: members.index("orgId", "isBot", "role", "joinedAt"),
    nicknamed: members.index("orgId", "nickname"),
    orgsOf: members.index("userId", "joinedAt"),
    /** Only guests have an end. */
    endingMembers: members.index("expiresAt"),
    holders,
    holdersOf: holders.index("roleId", "assignedAt"),
    activity,
    activityOf: activity.index("orgId", "id"),
    activityOfKind: activity.index("orgId", "subject", "id"),
    activityOfActor: activity.index("orgId", "actorId", "id"),
  };
});

export const placeTables = tableSet((store) => {
  const conversations = store.largeTable<ConversationRecord>("conversations");
  const members = store.largeTable<MemberRecord>("members");
  const ownLanes = store.largeTable<OwnLaneRecord>("own_lanes");
  return {
    conversations,
    channelsOf: conversations.index("orgId", "createdAt"),
    members,
    membersOf: members.index("conversationId", "joinedAt"),
    placesOf: members.index("userId", "type", "joinedAt"),
    ownLanes,
    ownLanesIn: ownLanes.index("conversationId"),
    ownLanesOf: ownLanes.index("userId"),
  };
});
