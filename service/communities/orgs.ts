/** Starting, changing, handing over and ending communities. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { removeConversation } from "../conversations/ending";
import { ApiFailure } from "../failure";
import { removeLater } from "../leftovers";
import { visibleName } from "../names";
import { tellOtherDevices } from "../other-devices";
import { removePicture } from "../pictures";
import { idOfRequest, requestId } from "../request-ids";
import { log } from "../rights/activity-log";
import { nameChanges } from "../rights/change-names";
import { dismissGuests } from "../rights/guests";
import { announceOrg, channelsIn, countPeople, leaveOrg, memberIdsOfOrg } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { demand, type Standing, Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { takenRoleTables } from "../rights/taken-roles";
import { checkAccountStanding } from "../rights/warnings";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { inTurns } from "../turns";
import { type Blueprint, build } from "./blueprint";
import { describeDetail, describeOrg } from "./describe-org";
import { removeInvitationsOf } from "./invitations";
import { changeMember, joinOrg } from "./membership";
import { DEFAULT_STARTER, starterBlueprint, TEAM_BLUEPRINT } from "./starter-templates";
import { removeTemplatesOf, takeTemplate } from "./templates";

/**
 * Applies to the ids as sent, before repeated ones are dropped.
 */
const MOST_LEFT_AT_ONCE = 100;

const orNull = <S extends v.GenericSchema>(schema: S) => v.nullable(schema);
const name = v.pipe(visibleName, v.maxLength(100));
const description = orNull(v.pipe(v.string(), v.trim(), v.maxLength(500)));
const kind = v.picklist(["team", "community"]);
const visibility = v.picklist(["private", "public"]);
const joinPolicy = v.picklist(["invite", "open"]);
/**
 * Both cases are accepted and lower case is kept: `#A1B2C3` becomes `#a1b2c3`.
 */
const colour = v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i), v.toLowerCase());

/**
 * Whoever leaves out the options gets a private team that people join by invitation.
 */
const newOrgBody = v.object({
  name,
  description: v.optional(description, null),
  requestId,
  kind: v.optional(kind, "team"),
  template: v.optional(v.string()),
  templateCode: v.optional(v.string()),
  visibility: v.optional(visibility, "private"),
  joinPolicy: v.optional(joinPolicy, "invite"),
});

/**
 * A field left out stays unchanged, while null clears those that allow it.
 */
const changesBody = v.partial(
  v.object({
    name,
    description,
    tag: orNull(v.pipe(v.string(), v.regex(/^[A-Z0-9]{2,4}$/))),
    accent: orNull(colour),
    kind,
    visibility,
    joinPolicy,
    rules: orNull(v.pipe(v.string(), v.trim(), v.maxLength(2000))),
  }),
);

const endBody = v.object({ confirmName: v.string(), requestId });
const ownershipBody = v.object({ userId: v.string(), confirmName: v.string() });
const leaveBody = v.object({ orgIds: v.pipe(v.array(v.string()), v.maxLength(MOST_LEFT_AT_ONCE)) });

export function orgRoutes(service: Service): Routes {
  const tables = orgTables(service);
  return {
    "GET /v1/orgs": (call) => {
      const { user } = signedInUser(service, call);
      dismissGuests(service);
      const standings = new Standings(service, user.id);
      // A membership without a standing is dropped, since `flatMap` turns the empty array into
      // nothing.
      const orgs = tables.orgsOf.list({ userId: user.id }).flatMap(({ orgId }) => standings.in(orgId) ?? []);
      return { orgs: orgs.map((standing) => describeOrg(service, standing)) };
    },

    "POST /v1/orgs": async (call) => {
      const body = await call.json(newOrgBody);
      const { user, session } = signedInUser(service, call);
      // The user's id is part of the key, so two people who send the same `requestId` don't get
      // each other's community.
      const requested = `${user.id} ${body.requestId}`;
      // The answer to the first attempt may have been lost.
      const known = tables.orgs.find((org) => org.requestId === requested);
      // A repeated request gets the community that the first one made; nothing is created again
      // and the other devices aren't told twice.
      const org = known ?? start(service, user.id, { ...body, requestId: requested });
      if (!known) tellOtherDevices(service, user.id, session, { t: "org.updated" });
      return { org: describeOrg(service, standingIn(service, org.id, user.id)) };
    },

    "GET /v1/orgs/:org": (call) => {
      const { user } = signedInUser(service, call);
      return describeDetail(service, standingIn(service, call.param("org"), user.id));
    },

    "PATCH /v1/orgs/:org": async (call) => {
      const changes = await call.json(changesBody);
      const { user } = signedInUser(service, call);
      const { org, role, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "workspace.edit", "Only owners and admins can change the community.");
      // Sending the present kind along is fine for admins, as it changes nothing.
      if (changes.kind && changes.kind !== org.kind && role !== "OWNER") {
        throw new ApiFailure(403, "forbidden", "Only owners can change this.");
      }
      // Looks at the visibility the community will have after the change. If it is private and the
      // request just sets `joinPolicy` to "open", it is still stored as "invite".
      const isPrivate = (changes.visibility ?? org.visibility) === "private";
      service.store.together(() => {
        // An invitation is the only way into what nobody can find.
        tables.orgs.update(org.id, { ...changes, ...(isPrivate && { joinPolicy: "invite" }) });
        log(service, org.id, user.id, { action: "org.update", detail: nameChanges(changes) });
      });
      announceOrg(service, org.id);
      // The standing is read again so that the answer shows the changed record.
      return { org: describeOrg(service, standingIn(service, org.id, user.id)) };
    },

    "POST /v1/orgs/:org/ownership": async (call) => {
      const body = await call.json(ownershipBody);
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "workspace.transfer", "Only owners can hand the community over.");
      // Spaces around either name don't count.
      if (body.confirmName.trim() !== org.name.trim()) throw wrongName();
      const next = new Standings(service, body.userId).in(org.id);
      // Guests are refused because `changeMember` sets just the role here: their end date would
      // stay, which the usual role change clears. The same answer covers people who aren't members
      // and handing over to oneself.
      if (!next || next.role === "GUEST" || body.userId === user.id) {
        throw new ApiFailure(400, "invalid_request", "Guests must be made members first.");
      }
      // The new owner is raised first, so the community isn't without an owner in between. If
      // `changeMember` refuses, as it does for a bot, the old owner hasn't been lowered yet.
      service.store.together(() => {
        changeMember(service, org, body.userId, { role: "OWNER" });
        changeMember(service, org, user.id, { role: "ADMIN" });
        log(service, org.id, user.id, { action: "member.role", target: body.userId, detail: "Owner" });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },

    "DELETE /v1/orgs/:org": async (call) => {
      const body = await call.json(endBody);
      const { user } = signedInUser(service, call);
      const ended = service.store.table<{ id: string }>("ended-orgs");
      // Built from the user, the request and the community, so a repeated request finds the same
      // id.
      const id = idOfRequest("end", user.id, body.requestId, call.param("org"));
      // Must come before `standingIn`: once the community is gone there is no standing left, and a
      // repeated request would fail instead of being answered with success.
      if (ended.get(id)) return { ok: true };
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "workspace.delete", "Only owners can delete the community.");
      if (body.confirmName !== org.name) throw wrongName();
      // Read before anything is removed, because afterwards the memberships can no longer tell
      // whom to notify.
      const userIds = memberIdsOfOrg(service, org.id);
      service.store.together(() => {
        // The note of the finished request is written together with the removal, so a repeat finds
        // it exactly when the community has been ended.
        ended.put({ id });
        for (const area of service.areas) area.forgetOrg?.(service, org.id);
      });
      service.realtime.sendToUsers(userIds, { t: "org.deleted", orgId: org.id, reason: "deleted" });
      return { ok: true };
    },

    "POST /v2/orgs/leave": async (call) => {
      const { orgIds } = await call.json(leaveBody);
      const { user } = signedInUser(service, call);
      const result = { left: [] as string[], skippedOwned: [] as string[], notMember: [] as string[] };
      for await (const orgId of inTurns(new Set(orgIds))) {
        // Other requests may run between turns, so the standing is looked up afresh for each
        // community.
        const standing = new Standings(service, user.id).in(orgId);
        if (!standing) result.notMember.push(orgId);
        else if (standing.role === "OWNER") result.skippedOwned.push(orgId);
        else {
          leave(service, standing);
          result.left.push(orgId);
        }
      }
      return result;
    },
  };
}

function wrongName(): ApiFailure {
  return new ApiFailure(400, "wrong_name", "That isn't the community's name.");
}

type NewOrg = v.InferOutput<typeof newOrgBody>;

/**
 * A template code wins over a starter. Without one, `template` matters just for the kind
 * "community", with `DEFAULT_STARTER` if it is missing; a team gets `TEAM_BLUEPRINT` whatever was
 * named.
 */
function start(service: Service, userId: string, given: NewOrg): OrgRecord {
  const { template = DEFAULT_STARTER, templateCode, ...fields } = given;
  return service.store.together(() => {
    const starter = fields.kind === "community" ? starterBlueprint(template) : TEAM_BLUEPRINT;
    const blueprint = templateCode === undefined ? starter : takeTemplate(service, templateCode);
    // Thrown before `startFrom` runs, so an unknown template leaves no half-made community.
    if (!blueprint) throw new ApiFailure(404, "not_found", "There is no such template.");
    return startFrom(service, userId, fields, blueprint);
  });
}

export function startFrom(
  service: Service,
  userId: string,
  fields: Omit<NewOrg, "template" | "templateCode">,
  blueprint: Blueprint,
): OrgRecord {
  checkAccountStanding(service, userId, "limited");
  return service.store.together(() => {
    // `fields` is spread first, so the values below win: a private community gets "invite" even if
    // "open" was asked for.
    const org = orgTables(service).orgs.put({
      ...fields,
      id: newId("org"),
      joinPolicy: fields.visibility === "private" ? "invite" : fields.joinPolicy,
      tag: null,
      accent: null,
      background: null,
      rules: null,
      links: [],
      inviteSlug: null,
      startChannelId: null,
      photoRev: null,
      bannerRev: null,
      guestsAllowed: true,
      guestMaxDays: null,
      everyone: null,
      createdAt: service.now(),
    });
    // The community has no roles yet, so `joinOrg` finds none to hand to the founder; the
    // blueprint is built afterwards.
    joinOrg(service, org, { userId, role: "OWNER" });
    build(service, org, blueprint);
    log(service, org.id, userId, { action: "org.create" });
    return org;
  });
}

/** The only owner stays: somebody has to look after the community. */
export function leave(service: Service, { org, userId, role }: Standing): void {
  // Two owners may leave one after the other only until one is left: with a count of 2 the first
  // goes, with 1 the second is stopped.
  if (role === "OWNER" && countPeople(service, org.id, { role: "OWNER" }) === 1) {
    const message = "You're the only owner. Make someone else an owner before you leave.";
    throw new ApiFailure(403, "only_owner", message);
  }
  service.store.together(() => {
    leaveOrg(service, org.id, userId);
    log(service, org.id, userId, { action: "member.leave", target: userId });
  });
  announceOrg(service, org.id);
  // Sent to the leaver by id, as the membership is already gone.
  service.realtime.sendToUsers([userId], { t: "org.deleted", orgId: org.id, reason: "left" });
}

/** What is said in so many channels goes with them, as far as it isn't much. */
const ENDED_AT_ONCE = 10;

/** For a community that ends. To everybody it is gone with its own record and those of its channels. */
export function removeOrg(service: Service, orgId: string): void {
  const { orgs, roles, categories, membersOf, activityOf, holdersOf } = orgTables(service);
  // Places count from 0, so channels 0 to 9 pass 1 to `removeConversation` and those from 10 on
  // pass 0.
  for (const [place, { id }] of channelsIn(service, orgId).entries()) {
    removeConversation(service, id, place < ENDED_AT_ONCE ? 1 : 0);
  }
  removeLater(service, membersOf, { orgId });
  removeLater(service, activityOf, { orgId });
  removeLater(service, takenRoleTables(service).takenIn, { orgId });
  // Holders are found by role id, not by community, so their removal is arranged role by role
  // while the roles can still be listed.
  for (const { id } of roles.listBy("orgId", orgId)) {
    removeLater(service, holdersOf, { roleId: id });
    roles.remove(id);
  }
  categories.removeWhere((category) => category.orgId === orgId);
  // These ids must match those that `idOf` gives for photo and banner, or the pictures would stay
  // behind.
  for (const picture of [orgId, `${orgId} banner`]) removePicture(service, picture);
  removeInvitationsOf(service, orgId);
  removeTemplatesOf(service, orgId);
  orgs.remove(orgId);
}
