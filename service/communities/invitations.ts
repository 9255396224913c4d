/** Ways into a community: codes for a few people, and links that stay. */
import * as v from "valibot";
import { MEMBER_LIMITS } from "../../contract/communities/member-limits";
import { HOUR_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { demandRoom } from "../org-limits";
import { answerPicture } from "../pictures";
import { log } from "../rights/activity-log";
import { dismissGuests, endOfStay, staysTooLong } from "../rights/guests";
import { checkMayJoin, closed, lockAgainstRaid } from "../rights/newcomers";
import { announceOrg, countPeople, memberIdsWith } from "../rights/org-members";
import type { BaseRole, OrgMemberRecord, OrgRecord, RoleRecord } from "../rights/records";
import type { Rights } from "../rights/rights";
import { isBanned } from "../rights/sanctions";
import { demand, orgMemberId, type Standing, Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { checkAccountStanding } from "../rights/warnings";
import type { Routes } from "../router";
import { bareCode, digest, newId, readableCode } from "../secrets";
import type { Service } from "../service";
import { describeOrg } from "./describe-org";
import { joinOrg } from "./membership";
import { beyondPowers, mayHandOn } from "./role-powers";

interface InvitationRecord {
  id: string;
  orgId: string;
  /** The code's digest. */
  code: string;
  /** The standing invitation's own code, sealed: it is shown again. */
  sealedCode: string | null;
  hint: string;
  role: BaseRole;
  roleId: string | null;
  guestDays: number | null;
  maxUses: number | null;
  uses: number;
  createdBy: string;
  createdAt: number;
  expiresAt: number | null;
  revokedAt: number | null;
}

function invitationTable({ store }: Service) {
  const invitations = store.largeTable<InvitationRecord>("invitations");
  return {
    invitations,
    invitationsByCode: invitations.index("code"),
    invitationsOf: invitations.index("orgId", "createdAt"),
  };
}

const CODE_LENGTH = 12;
/** Somebody who tries codes at random doesn't get far. */
const TRIES = { times: 30, withinMs: 60_000 };

const invitationBody = v.object({
  role: v.picklist(["ADMIN", "MEMBER", "GUEST"]),
  branchId: v.nullish(v.null()),
  teamId: v.nullish(v.null()),
  maxUses: v.picklist([1, 10, 50, 100, 500]),
  expiresInHours: v.picklist([1, 24, 72, 168, 720]),
  roleId: v.nullish(v.string(), null),
  guestDays: v.nullish(
    v.pipe(v.number(), v.safeInteger(), v.minValue(1), v.maxValue(MEMBER_LIMITS.guestDays)),
    null,
  ),
});
const codeBody = v.object({ code: v.pipe(v.string(), v.maxLength(64)) });

export function invitationRoutes(service: Service): Routes {
  const { invitations, invitationsOf } = invitationTable(service);
  return {
    "GET /v1/orgs/:org/invites": (call) => {
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      const seesAll = managesInvitations(rights);
      const known = invitationsOf.list({ orgId: org.id }, { descending: true, limit: 1000 });
      const shown = known.filter((invitation) => seesAll || isMadeBy(invitation, user.id));
      return { invites: shown.map((invitation) => describe(service, invitation)) };
    },

    "POST /v1/orgs/:org/invites": async (call) => {
      const body = await call.json(invitationBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      checkInvitation(service, standing, body);
      const { role, maxUses, expiresInHours, roleId, guestDays } = body;
      const expiresAt = service.now() + expiresInHours * HOUR_MS;
      const made = make(service, standing, { role, maxUses, expiresAt, roleId, guestDays });
      const { id } = made.invitation;
      return { invite: { id, code: grouped(made.code), role, maxUses, expiresAt } };
    },

    "POST /v1/orgs/:org/invites/standard": (call) => {
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      demand(standing.rights, "members.invite", "You can't invite people to this community.");
      const known = invitations.get(standingId(standing.org));
      const isGood = known && known.revokedAt === null;
      const { id, sealedCode, uses } = isGood ? known : make(service, standing, null).invitation;
      return { invite: { id, code: grouped(service.vault.open(sealedCode ?? "")), uses } };
    },

    "DELETE /v1/invites/:invite": (call) => {
      const { user } = signedInUser(service, call);
      const invitation = invitations.get(call.param("invite"));
      const standing = invitation && new Standings(service, user.id).in(invitation.orgId);
      if (!standing) throw new ApiFailure(404, "not_found", "That invitation isn't there any more.");
      if (!isMadeBy(invitation, user.id) && !managesInvitations(standing.rights)) {
        throw new ApiFailure(403, "forbidden", "You can only revoke your own invitations.");
      }
      service.store.together(() => {
        invitations.update(invitation.id, { revokedAt: service.now() });
        log(service, standing.org.id, user.id, { action: "invite.revoke", detail: invitation.hint });
      });
      announceToManagers(service, standing.org);
      return { ok: true };
    },

    "POST /v1/invites/preview": async (call) => {
      const { code } = await call.json(codeBody);
      const { user } = signedInUser(service, call);
      const { org, role } = find(service, user.id, code);
      const { id, name, description, accent, bannerRev } = org;
      const { members } = orgTables(service);
      return {
        org: { id, name, description, memberCount: countPeople(service, id), accent, bannerRev },
        role,
        branch: null,
        team: null,
        alreadyMember: members.get(orgMemberId(id, user.id)) !== undefined,
        banned: isBanned(service, "bans", id, user.id),
        invitesPaused: closed(service, id) !== null,
      };
    },

    "POST /v1/invites/accept": async (call) => {
      const { code } = await call.json(codeBody);
      const { user } = signedInUser(service, call);
      const found = find(service, user.id, code);
      if (!new Standings(service, user.id).in(found.org.id)) accept(service, user.id, found);
      return { org: describeOrg(service, standingIn(service, found.org.id, user.id)) };
    },

    "GET /v1/invites/:code/banner": (call) => {
      const { user } = signedInUser(service, call);
      return answerPicture(service, `${find(service, user.id, call.param("code")).org.id} banner`);
    },
  };
}

/** Whoever looks after the whole community also looks after who comes into it. */
const MANAGING = ["members.invites.manage", "workspace.edit"] as const;

function managesInvitations(rights: Rights): boolean {
  return MANAGING.some((key) => rights.has(key));
}

/** The standing invitation is the community's, whoever was the first to need it. */
function isMadeBy({ sealedCode, createdBy }: InvitationRecord, userId: string): boolean {
  return sealedCode === null && createdBy === userId;
}

/** The list of invitations concerns nobody else. */
function announceToManagers(service: Service, { id }: OrgRecord): void {
  service.realtime.sendToUsers(memberIdsWith(service, id, MANAGING), { t: "org.updated" });
}

function grouped(code: string): string {
  return (code.match(/.{4}/g) ?? []).join("-");
}

function checkInvitation(
  service: Service,
  standing: Standing,
  { role, roleId, guestDays }: v.InferOutput<typeof invitationBody>,
): void {
  const { org, role: own, rights } = standing;
  demand(rights, "members.invite", "You can't invite people to this community.");
  if (role === "ADMIN" && own !== "OWNER") {
    throw new ApiFailure(403, "forbidden", "Only owners can invite admins.");
  }
  if (role === "GUEST" && !org.guestsAllowed) {
    throw new ApiFailure(403, "guests_not_allowed", "This community doesn't take guests.");
  }
  if ((guestDays ?? 0) > (org.guestMaxDays ?? MEMBER_LIMITS.guestDays)) throw staysTooLong(org);
  if (roleId === null) return;
  const given = orgTables(service).roles.get(roleId);
  if (given?.orgId !== org.id || given.archived || role === "GUEST") {
    throw new ApiFailure(404, "not_found", "That role isn't there any more.");
  }
  demand(rights, "roles.assign", "You can't assign roles here.");
  if (!mayHandOn(service, standing, given)) throw beyondPowers();
}

type Terms = Pick<InvitationRecord, "role" | "maxUses" | "expiresAt" | "roleId" | "guestDays">;

/** Each community has one that stays. */
const standingId = ({ id }: OrgRecord) => `inv_${id}`;

/** Without terms it is the standing invitation, whose code can be looked up again. */
function make(service: Service, { org, userId }: Standing, terms: Terms | null) {
  checkAccountStanding(service, userId, "limited");
  const code = readableCode(CODE_LENGTH);
  const hint = code.slice(-4);
  const invitation = service.store.together(() => {
    log(service, org.id, userId, { action: "invite.create", detail: hint });
    return invitationTable(service).invitations.put({
      ...(terms ?? { role: "MEMBER", maxUses: null, expiresAt: null, roleId: null, guestDays: null }),
      id: terms ? newId("inv") : standingId(org),
      orgId: org.id,
      code: digest(code),
      sealedCode: terms ? null : service.vault.seal(code),
      hint,
      uses: 0,
      createdBy: userId,
      createdAt: service.now(),
      revokedAt: null,
    });
  });
  announceToManagers(service, org);
  return { code, invitation };
}

function statusOf({ revokedAt, expiresAt, maxUses, uses }: InvitationRecord, now: number): string {
  if (revokedAt !== null) return "revoked";
  if (expiresAt !== null && expiresAt <= now) return "expired";
  return maxUses !== null && uses >= maxUses ? "used_up" : "active";
}

interface Found {
  org: OrgRecord;
  role: OrgMemberRecord["role"];
  /** None for the community's own link. */
  invitation?: InvitationRecord;
}

function find(service: Service, userId: string, typed: string): Found {
  service.limits.attempt(`try invite ${userId}`, TRIES);
  // Whose time as a guest is over comes in like anybody else.
  dismissGuests(service);
  const { orgs } = orgTables(service);
  const [invitation] = invitationTable(service).invitationsByCode.list(
    { code: digest(bareCode(typed)) },
    { limit: 1 },
  );
  const invited = invitation && orgs.get(invitation.orgId);
  const isGood = invited && statusOf(invitation, service.now()) === "active";
  // Whoever made it may not be an owner any more.
  if (isGood && (invitation.role !== "ADMIN" || makerOf(service, invitation)?.role === "OWNER")) {
    return { org: invited, role: invitation.role, invitation };
  }
  const slug = typed.trim().toLowerCase();
  const org = orgs.find(({ inviteSlug }) => inviteSlug !== null && inviteSlug === slug);
  if (org) return { org, role: "MEMBER" };
  throw new ApiFailure(404, "invalid_invite", "This invitation doesn't work any more.");
}

function makerOf(service: Service, { createdBy, orgId }: InvitationRecord): Standing | null {
  return new Standings(service, createdBy).in(orgId);
}

/** Whoever made it has to be able to give the role still: either may have changed since. */
function roleGivenBy(service: Service, invitation: InvitationRecord): RoleRecord | null {
  const given = invitation.roleId === null ? undefined : orgTables(service).roles.get(invitation.roleId);
  const maker = makerOf(service, invitation);
  const isGood =
    given && !given.archived && maker?.rights.has("roles.assign") && mayHandOn(service, maker, given);
  return isGood ? given : null;
}

function accept(service: Service, userId: string, { org, role, invitation }: Found): void {
  if (role === "GUEST" && !org.guestsAllowed) {
    throw new ApiFailure(403, "guests_not_allowed", "This community doesn't take guests.");
  }
  checkMayJoin(service, org.id, userId);
  demandRoom(service, org.id, "members", { used: () => countPeople(service, org.id) });
  const given = invitation && roleGivenBy(service, invitation);
  service.store.together(() => {
    joinOrg(service, org, {
      userId,
      role,
      roleIds: given ? [given.id] : [],
      expiresAt: role === "GUEST" ? endOfStay(service, org, invitation?.guestDays) : null,
    });
    if (invitation) {
      invitationTable(service).invitations.update(invitation.id, { uses: invitation.uses + 1 });
    }
    log(service, org.id, userId, { action: "invite.accept", detail: invitation?.hint });
  });
  lockAgainstRaid(service, org.id);
  announceOrg(service, org.id);
}

function describe(service: Service, invitation: InvitationRecord) {
  const { id, hint, role, maxUses, uses, createdAt, expiresAt, createdBy } = invitation;
  const createdByName = service.users.get(createdBy)?.displayName;
  const status = statusOf(invitation, service.now());
  const terms = { id, hint, role, branchId: null, teamId: null, maxUses, uses };
  return { ...terms, createdAt, expiresAt, status, createdBy, createdByName };
}

export function countInvitations(service: Service, orgId: string): number {
  const now = service.now();
  const known = invitationTable(service).invitationsOf.list({ orgId });
  return known.filter((invitation) => statusOf(invitation, now) === "active").length;
}

/** For a community that ends. */
export function removeInvitationsOf(service: Service, orgId: string): void {
  invitationTable(service).invitationsOf.removeAll({ orgId });
}
