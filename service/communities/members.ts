/** The people of a community. */
import * as v from "valibot";
import { bareUsername } from "../../contract/accounts/name-rules";
import { MEMBER_LIMITS } from "../../contract/communities/member-limits";
import { textFinder } from "../../contract/text/searching";
import { DAY_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import { describeMember } from "../conversations/describe";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { answerList } from "../long-answer";
import { moment } from "../moment";
import { nameOrBlank } from "../names";
import { demandRoom } from "../org-limits";
import { blockersOf } from "../people/block-records";
import { hasAnswered } from "../people/contacts";
import { allowsGroups, wayTo } from "../people/messaging-privacy";
import { findNicknamed } from "../people/nicknames";
import { mayReach } from "../people/reach";
import { type Sight, sightsOf } from "../people/sight";
import { log } from "../rights/activity-log";
import { dismissGuests, endOfStay, staysTooLong } from "../rights/guests";
import { checkMayBeHeard, isHeldFrom } from "../rights/holds";
import { closed, keptOut } from "../rights/newcomers";
import { announceOrg, countPeople, leaveOrg } from "../rights/org-members";
import { refusal } from "../rights/posting-rules";
import { answersTo } from "../rights/rank";
import { BASE_ROLE_NAMES, BASE_ROLES, type OrgMemberRecord } from "../rights/records";
import { keepsOrder } from "../rights/rights";
import { timeoutOf } from "../rights/sanctions";
import { demand, orgMemberId, rolesOf, type Standing, standingIn, standingOf } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { checkAccountStanding } from "../rights/warnings";
import type { Routes } from "../router";
import type { Service } from "../service";
import { type MemberSubject, mayChangeRole, mayEditNickname, mayEditTitle, mayRemove } from "./member-rules";
import { changeMember, joinOrg, rolesGivenTo } from "./membership";
import { leave } from "./orgs";
import { giveRole } from "./role-holders";

/**
 * Caps the list without a search; `findMembers` isn't bound by it.
 */
const MOST_LISTED = 20_000;

/**
 * The limit counts the ids as sent, repeated ones included; they are made unique later.
 */
const addBody = v.object({ userIds: v.pipe(v.array(v.string()), v.maxLength(MEMBER_LIMITS.addedAtOnce)) });
/**
 * A missing field stays as it is. A title of null or an empty one clears the title, as the handler
 * turns both into null.
 */
const changesBody = v.object({
  role: v.optional(v.picklist(BASE_ROLES)),
  title: v.optional(v.nullable(v.pipe(nameOrBlank, v.maxLength(MEMBER_LIMITS.title)))),
});
const expiryBody = v.object({ expiresAt: v.nullable(moment) });
/**
 * Spreading counts code points rather than UTF-16 units, so an emoji such as 😀 counts as one
 * character and not as two.
 */
const nicknameBody = v.object({
  nickname: v.nullable(
    v.pipe(
      nameOrBlank,
      v.check((nickname) => [...nickname].length <= MEMBER_LIMITS.nickname),
    ),
  ),
});

export function memberRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/members": (call) =>
      answerList(service, call, "members", function* (userId) {
        // Runs before the standing is read, so whoever it takes out is missing from the permission
        // check as well as from the list.
        dismissGuests(service);
        const standing = standingIn(service, call.param("org"), userId);
        const { org, rights } = standing;
        demand(rights, "members.view", "You can't browse this community's members.");
        const words = bareUsername(call.url.searchParams.get("q") ?? "");
        // Somebody who keeps order gets an empty set. With that, nicknames of people who have
        // blocked them stay searchable and nothing is blanked below.
        const blockers = keepsOrder({ rights }) ? new Set<string>() : blockersOf(service, userId);
        const found =
          words === "" ? everybody(service, org.id) : findMembers(service, org.id, words, blockers);
        const seePerson = sightsOf(service, userId);
        for (const id of found) {
          // Ids from a search may belong to people who aren't members. They have no record here
          // and yield null, as does a member whom `describe` can't describe.
          const record = orgTables(service).members.get(id);
          const member = record ? describe(service, standing, record, seePerson) : null;
          // `NAME_ALONE` is spread last so that it overrides the member's own values. The base
          // role, the person's details and `answersToMe` remain.
          yield member && blockers.has(member.id) ? { ...member, ...NAME_ALONE } : member;
        }
      }),

    "POST /v1/orgs/:org/members": async (call) => {
      const { userIds } = await call.json(addBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      demand(standing.rights, "members.invite", "You can't add people to this community.");
      checkAccountStanding(service, user.id, "limited");
      dismissGuests(service);
      const obstacle = closed(service, standing.org.id);
      if (obstacle) throw obstacle;
      // Room is demanded for the whole request before anybody is added, so a request that is too
      // large adds nobody.
      demandRoomFor(service, standing.org.id, userIds);
      const addAll = () =>
        [...new Set(userIds)].map((userId) => ({ userId, outcome: add(service, standing, userId) }));
      // Everybody is added in one `together`, and the community is announced once afterwards, not
      // once per person. If nobody was added, there is no announcement.
      const results = service.store.together(addAll);
      if (results.some(({ outcome }) => outcome === "added")) announceOrg(service, standing.org.id);
      return { results };
    },

    "PATCH /v1/orgs/:org/members/:user": async (call) => {
      const { role, title } = await call.json(changesBody);
      const { standing, member, subject } = open(service, call);
      // Role and title are both checked before either is written, so a request with one forbidden
      // half changes nothing.
      if (role && !mayChangeRole(standing, subject, role)) throw tooHigh();
      if (title !== undefined && !mayEditTitle(standing, subject)) throw tooHigh();
      if (subject.isSelf && title !== undefined) {
        checkMayBeHeard(service, standing.org.id, standing.userId);
      }
      service.store.together(() => {
        if (title !== undefined) {
          changeMember(service, standing.org, member.userId, { title: title || null });
          note(service, standing, "member.title", subject, member);
        }
        // `mayChangeRole` accepts the role somebody already has. Skipping it here keeps such a
        // request from resetting the end date and from writing a log entry.
        if (role && role !== member.role) changeRole(service, standing, member, role);
      });
      announceOrg(service, standing.org.id);
      return { ok: true };
    },

    "DELETE /v1/orgs/:org/members/:user": (call) => {
      const { standing, member, subject } = open(service, call);
      const { org } = standing;
      // Removing oneself counts as leaving: it needs no `members.remove`, is logged as
      // `member.leave`, and is refused to the only owner inside `leave`.
      if (subject.isSelf) leave(service, standing);
      else {
        if (!mayRemove(standing, subject)) throw tooHigh();
        service.store.together(() => {
          leaveOrg(service, org.id, member.userId);
          log(service, org.id, standing.userId, { action: "member.remove", target: member.userId });
        });
        announceOrg(service, org.id);
        // The reason tells this event apart from the ones sent when somebody leaves or the
        // community is deleted.
        service.realtime.sendToUsers([member.userId], { t: "org.deleted", orgId: org.id, reason: "removed" });
      }
      return { ok: true };
    },

    "PUT /v1/orgs/:org/members/:user/expiry": async (call) => {
      const { expiresAt } = await call.json(expiryBody);
      const { standing, member, subject } = open(service, call);
      if (member.role !== "GUEST")
        throw new ApiFailure(400, "invalid_request", "Only guests have an end date.");
      // Setting an end date takes the same rights as making the guest a member, and guests can't
      // set their own.
      if (subject.isSelf || !mayChangeRole(standing, subject, "MEMBER")) throw tooHigh();
      // A null `expiresAt` counts as infinity, so a stay without end is refused where the
      // community sets a limit. With a limit of T, T + DAY_MS still passes and one millisecond
      // more doesn't.
      const latest = endOfStay(service, standing.org);
      // The last day counts to its end.
      if (latest !== null && (expiresAt ?? Number.POSITIVE_INFINITY) > latest + DAY_MS) {
        throw staysTooLong(standing.org);
      }
      service.store.together(() => {
        changeMember(service, standing.org, member.userId, { expiresAt });
        note(service, standing, "member.expiry", subject, member);
      });
      announceOrg(service, standing.org.id);
      return { ok: true };
    },

    "PUT /v1/orgs/:org/members/:user/nickname": async (call) => {
      const { nickname } = await call.json(nicknameBody);
      const { standing, member, subject } = open(service, call);
      if (!mayEditNickname(standing, subject)) throw refusal("nickname_not_allowed");
      // Only a nickname that people choose for themselves goes through this check; for others the
      // right and the rank decide.
      if (subject.isSelf) checkMayBeHeard(service, standing.org.id, standing.userId);
      service.store.together(() => {
        changeMember(service, standing.org, member.userId, { nickname: nickname || null });
        note(service, standing, "member.nickname", subject, member);
      });
      announceOrg(service, standing.org.id);
      return { nickname: nickname || null };
    },
  };
}

/** What somebody changes about themselves concerns nobody. */
function note(
  service: Service,
  { org, userId }: Standing,
  action: string,
  { isSelf }: MemberSubject,
  member: OrgMemberRecord,
): void {
  if (!isSelf) log(service, org.id, userId, { action, target: member.userId });
}

function tooHigh(): ApiFailure {
  return new ApiFailure(403, "forbidden", "You can't do that to this member.");
}

interface Opened {
  standing: Standing;
  member: OrgMemberRecord;
  subject: MemberSubject;
}

/**
 * Finds who is asking, where they stand and whom they mean, for the handlers that act on one
 * member. `standingIn` comes before the lookup of the member, so the caller's own access is
 * settled first.
 */
function open(service: Service, call: Call): Opened {
  const { user } = signedInUser(service, call);
  const standing = standingIn(service, call.param("org"), user.id);
  const member = orgTables(service).members.get(orgMemberId(standing.org.id, call.param("user")));
  if (!member) throw new ApiFailure(404, "not_found", "That person isn't in the community any more.");
  // Counted afresh for each request, because the rules protect the last owner by this number.
  const owners = countPeople(service, standing.org.id, { role: "OWNER" });
  const { role, roles } = standingOf(service, standing.org, member);
  return { standing, member, subject: { role, roles, isSelf: member.userId === user.id, owners } };
}

function everybody(service: Service, orgId: string): string[] {
  return orgTables(service).membersOf.ids({ orgId }, { limit: MOST_LISTED });
}

/** By name first: the names of all people are at hand. Whether they are members shows when they are looked up. */
function findMembers(
  service: Service,
  orgId: string,
  words: string,
  /** Whose nicknames the searcher doesn't see. */
  unseen: ReadonlySet<string>,
): string[] {
  const isNamed = textFinder(words);
  // Goes through the accounts of the whole service and builds the id that a membership would have,
  // without checking that it exists.
  const found = service.users
    .filter(({ username, displayName }) => isNamed(username, displayName))
    .map(({ id }) => orgMemberId(orgId, id));
  const byNickname = findNicknamed(service, orgId, isNamed, unseen).map(({ id }) => id);
  // Somebody found by both name and nickname is listed once, at the place of the name.
  return [...new Set([...found, ...byNickname])];
}

function demandRoomFor(service: Service, orgId: string, userIds: readonly string[]): void {
  const { members } = orgTables(service);
  // Counts distinct people who aren't members yet: for the ids a, a, b with b already a member,
  // `more` is 1. People whom `add` will turn down still count, so the check may ask for more room
  // than is used.
  const more = new Set(userIds.filter((userId) => !members.get(orgMemberId(orgId, userId)))).size;
  demandRoom(service, orgId, "members", { used: () => countPeople(service, orgId), more });
}

/** People who wouldn't let this member write to them get a link instead, which is theirs to follow. */
function add(service: Service, { org, userId: adderId }: Standing, userId: string): string {
  if (orgTables(service).members.get(orgMemberId(org.id, userId))) return "already_member";
  // All conditions must hold, and a failure gives the same outcome whichever it was, even for an
  // unknown account. Having answered the adder before outweighs a hold on them.
  const isOpen =
    service.users.get(userId) !== undefined &&
    allowsGroups(service, userId, adderId) &&
    wayTo(service, userId, adderId) === "direct" &&
    (hasAnswered(service, userId, adderId) || !isHeldFrom(service, adderId, userId)) &&
    mayReach(service, adderId, userId) &&
    !keptOut(service, org.id, userId);
  if (!isOpen) return "not_available";
  service.store.together(() => {
    joinOrg(service, org, { userId });
    log(service, org.id, adderId, { action: "member.add", target: userId });
  });
  return "added";
}

/**
 * Changes the base role along with what depends on it: held roles, end date and log. Permission
 * must have been checked by the caller, and the caller also wraps this in `together`.
 */
function changeRole(
  service: Service,
  { org, userId: actorId }: Standing,
  member: OrgMemberRecord,
  role: OrgMemberRecord["role"],
): void {
  const { userId, roleIds } = member;
  const { holders } = orgTables(service);
  // Guests hold no roles. The holder records are keyed by role and user, so they are removed here
  // using the ids the member still has, while `roleIds` is emptied below.
  if (role === "GUEST") for (const roleId of roleIds) holders.remove(`${roleId}:${userId}`);
  // For other roles this is false, and spreading false adds nothing, so `expiresAt: null` stands
  // and an old end date is cleared. For a guest the spread comes later and replaces that null.
  const asGuest = role === "GUEST" && { roleIds: [], expiresAt: endOfStay(service, org) };
  changeMember(service, org, userId, { role, expiresAt: null, ...asGuest });
  // Relies on `member` still showing the role from before the change. A former guest now gets the
  // roles that members receive by themselves, except those that were taken from them.
  if (member.role === "GUEST") {
    for (const given of rolesGivenTo(service, member)) giveRole(service, org, given, userId);
  }
  // Logs directly instead of through `note`, so stepping down oneself is recorded too.
  log(service, org.id, actorId, { action: "member.role", target: userId, detail: BASE_ROLE_NAMES[role] });
}

/** What somebody sees of a member who has blocked them, unless they keep order. */
const NAME_ALONE = { nickname: null, title: null, expiresAt: null, timeoutUntil: null, customRoles: [] };

/**
 * Gives null when there is no person to describe. As `person` is spread last, its fields win over
 * any of the same name above.
 */
function describe(
  service: Service,
  standing: Standing,
  member: OrgMemberRecord,
  seePerson: (userId: string) => Sight,
) {
  const person = describeMember(service, member, seePerson);
  if (!person) return null;
  const held = rolesOf(service, member);
  return {
    orgRole: member.role,
    nickname: member.nickname,
    title: member.title,
    expiresAt: member.expiresAt,
    timeoutUntil: timeoutOf(service, member.orgId, member.userId),
    customRoles: held.map(({ id, name, color, color2, hoist, position }) => {
      return { id, name, color, color2, hoist, position };
    }),
    answersToMe: answersTo({ role: member.role, roles: held }, standing),
    // Last, because in front it would make a list of thousands take three times as long.
    ...person,
  };
}
