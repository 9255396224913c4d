/** What each member sees of their community. */
import { describeTickets } from "../bot-records/tickets";
import { describeGuide, guideTable } from "../guides/guide-records";
import { revisionOf } from "../list-revisions";
import { describeLobbyState } from "../lobby/lobby-records";
import { membershipOf } from "../rights/access";
import { mustAgree, mustFinish, questionsOf, rulesOf, stepsOf } from "../rights/first-steps";
import { activityAlertOf } from "../rights/newcomers";
import { channelsIn, countPeople } from "../rights/org-members";
import type { ChannelSettings } from "../rights/records";
import { keepsOrder, rightsWithin } from "../rights/rights";
import { safetyOf, safetySettings } from "../rights/safety";
import { type Standing, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { seesRoles } from "./role-powers";

/**
 * Builds the answer for one member: the same record gives different fields depending on the rights
 * in the standing. Whoever lacks "workspace.edit" gets listRevs as undefined, which JSON leaves
 * out. The first steps and the safety fields are spread in last, so a key they share with the
 * fields above would replace it.
 */
export function describeOrg(service: Service, standing: Standing) {
  const { org, role, rights } = standing;
  const { id, name, description, kind, visibility, joinPolicy, tag, accent, background, rules } = org;
  const { links, inviteSlug, startChannelId, photoRev, bannerRev, guestsAllowed, guestMaxDays } = org;
  return {
    id,
    name,
    description,
    myRole: role,
    canInvite: rights.has("members.invite"),
    canManageOrg: rights.has("workspace.edit"),
    memberCount: countPeople(service, id),
    createdAt: org.createdAt,
    photoRev,
    accent,
    bannerRev,
    tag,
    guestsAllowed,
    guestMaxDays,
    kind,
    visibility,
    joinPolicy,
    rules,
    background,
    links,
    inviteSlug,
    startChannelId,
    lobby: describeLobbyState(service, standing),
    guide: describeGuide(service, standing),
    tickets: describeTickets(service, standing),
    listRevs: rights.has("workspace.edit") ? describeLists(service, id) : undefined,
    ...describeFirstSteps(service, standing),
    ...describeSafety(service, standing),
  };
}

/** For those who save them. */
function describeLists(service: Service, orgId: string) {
  // A community without a guide record is passed on as null, so it gets a revision too.
  const guide = revisionOf(guideTable(service).get(orgId) ?? null);
  return { guide, joinQuestions: revisionOf(safetyOf(service, orgId).joinQuestions) };
}

/**
 * Joins what the community asks of newcomers with how far this member has come. Dates that only
 * matter as a yes or no are turned into one: a requiredSince of null gives onboardingRequired
 * false, and any date gives true.
 */
function describeFirstSteps(service: Service, standing: Standing) {
  const { org, userId } = standing;
  const { channelId, required, rules } = rulesOf(service, org.id);
  const { enabled, requiredSince } = questionsOf(service, org.id);
  const { agreedAt, finishedAt } = stepsOf(service, standing);
  // The rules channel is named only to those who are in it. Others get null as its id, but still
  // learn whether agreeing is required and how many rules there are.
  const isIn = channelId !== null && membershipOf(service, channelId, userId) !== undefined;
  return {
    rulesChannel: {
      channelId: isIn ? channelId : null,
      required,
      count: rules.length,
      agreedAt,
      mustAgree: mustAgree(service, standing),
    },
    onboarding: enabled,
    onboardingRequired: requiredSince !== null,
    onboardingDone: finishedAt !== null,
    mustFinishOnboarding: mustFinish(service, standing),
  };
}

/** How the community protects itself is for those who keep order there. */
function describeSafety(service: Service, { org, rights }: Standing) {
  const safety = safetyOf(service, org.id);
  const { invitesPausedUntil, dmsPausedUntil, lockedUntil, joinQuestions, activityAlerts } = safety;
  const known = { invitesPausedUntil, dmsPausedUntil, lockedUntil, joinQuestions };
  // Everybody gets the pauses, the lock and the join questions. The alerts and the safety settings
  // are left out altogether, not emptied, for those who don't keep order.
  if (!keepsOrder({ rights })) return known;
  return {
    ...known,
    activityAlerts,
    activityAlert: activityAlertOf(service, safety),
    safety: safetySettings(safety),
  };
}

/**
 * Wraps describeOrg with what the member may do and see in the whole community. canLeave holds
 * back the last owner: with one owner the count 1 > 1 is false, with two owners either may go, and
 * other roles may leave without counting.
 */
export function describeDetail(service: Service, standing: Standing) {
  const { org, rights, roles } = standing;
  // Worked out before the answer because it is used twice, as the list and for canCreateChannels.
  // Categories hidden from the member are already dropped, so a right to create in one of those
  // doesn't count.
  const categories = describeCategories(service, standing);
  return {
    org: describeOrg(service, standing),
    branches: [],
    teams: [],
    departments: [],
    categories,
    permissions: {
      isOwner: standing.role === "OWNER",
      effective: [...rights],
      canManageOrg: rights.has("workspace.edit"),
      canInvite: rights.has("members.invite"),
      // Categories may give the right to somebody who doesn't have it everywhere.
      canCreateChannels:
        rights.has("channels.create") || categories.some(({ canCreateChannels }) => canCreateChannels),
      canManageChannels: rights.has("channels.manage"),
      canBan: rights.has("members.ban"),
      canViewDirectory: rights.has("members.view"),
      canViewRoles: seesRoles(rights),
      canViewAudit: rights.has("audit.view"),
      canViewUsage: rights.has("workspace.usage.view"),
      canTransferOwnership: rights.has("workspace.transfer"),
      canAssignRoles: rights.has("roles.assign"),
      canLeave: standing.role !== "OWNER" || countPeople(service, org.id, { role: "OWNER" }) > 1,
    },
    stats: {
      members: countPeople(service, org.id),
      channels: seenChannels(service, standing).length,
      branches: 0,
      teams: 0,
    },
    myRoles: roles.map(({ id, name, color }) => ({ id, name, color })),
  };
}

/**
 * Gives the settings of the channels this member sees; describeDetail counts them and
 * describeCategories sorts them by category, so both numbers follow the same rule.
 */
function seenChannels(service: Service, { org, userId }: Standing): ChannelSettings[] {
  const standings = new Standings(service, userId);
  return channelsIn(service, org.id).flatMap((conversation) => {
    const member = membershipOf(service, conversation.id, userId);
    // An archived channel is left out even for those who have the rights to see it.
    const isShown = !conversation.archived && standings.sees(conversation, member);
    // An empty list drops the conversation from the result, which also removes those without
    // channel settings.
    return isShown && conversation.channel ? [conversation.channel] : [];
  });
}

/** To those who see nothing in it, and can't fill it, a category is a name that isn't meant for them. */
export function describeCategories(service: Service, standing: Standing) {
  const { org } = standing;
  const channels = seenChannels(service, standing);
  return orgTables(service)
    .categories.listBy("orgId", org.id)
    .sort((one, other) => one.position - other.position)
    .map(({ id, name, position, overwrites }) => {
      // Starts from the member's rights in the whole community and applies the category's own
      // rules, so the flags below can differ from one category to the next.
      const rights = rightsWithin(standing.rights, standing, overwrites);
      // Counts only the channels this member sees, so the number doesn't give away hidden ones.
      const channelCount = channels.filter(({ categoryId }) => categoryId === id).length;
      const canManage = rights.has("channels.manage");
      const canCreateChannels = rights.has("channels.create");
      // One visible channel is enough to show the category. An empty one needs "channels.view" and
      // a right to manage or create: with 0 channels and only the view right it is left out.
      const isSeen = channelCount > 0 || (rights.has("channels.view") && (canManage || canCreateChannels));
      return { id, name, position, channelCount, canManage, canCreateChannels, isSeen };
    })
    .flatMap(({ isSeen, ...category }) => (isSeen ? [category] : []));
}
