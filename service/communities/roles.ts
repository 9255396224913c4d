/** The custom roles of a community, and what all of its members hold. */
import * as v from "valibot";
import { roleNameProblem } from "../../contract/accounts/name-rules";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { baseRev, checkBase } from "../list-revisions";
import { moment } from "../moment";
import { visibleName } from "../names";
import { demandRoom } from "../org-limits";
import { idOfRequest, requestId } from "../request-ids";
import { log } from "../rights/activity-log";
import { CAPABILITIES } from "../rights/capabilities";
import { announceOrg } from "../rights/org-members";
import type { OrgRecord, RoleRecord } from "../rights/records";
import { OPENING_CHANNELS } from "../rights/rights";
import { demand, everyonePermissions, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import {
  activeRoles,
  describeEveryone,
  describeExtras,
  describeRole,
  describeRoles,
  ROLE_LIMITS,
  takenBy,
} from "./describe-role";
import { syncChannels } from "./letting-in";
import { demandRoles, giveToAll, restrictsLeaders, saveRole, seenRole, takeFromAll } from "./role-holders";
import { describePowers, describeRoleChange, findMoved } from "./role-log";
import {
  beyondPowers,
  holdsPowersOf,
  mayEndOrRevive,
  mayGive,
  mayGiveEveryone,
  mayHandOn,
} from "./role-powers";

/**
 * Names and length are checked, but not repeats; the route for everyone's permissions takes those
 * out itself.
 */
const capabilities = v.pipe(v.array(v.picklist(CAPABILITIES)), v.maxLength(CAPABILITIES.length));
const colour = v.nullable(v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i)));

const fields = {
  name: v.pipe(visibleName, v.maxLength(ROLE_LIMITS.nameMax)),
  description: v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(ROLE_LIMITS.descriptionMax))),
  color: colour,
  permissions: capabilities,
  denies: capabilities,
  hoist: v.boolean(),
};
/**
 * `name` comes after the spread so that it replaces the optional one: a new role needs a name and
 * nothing else.
 */
const newRoleBody = v.object({
  ...v.partial(v.object({ ...fields, requestId })).entries,
  name: fields.name,
});
/**
 * A field that isn't sent stays out of the result, so spreading the changes over a role keeps its
 * old value. Null is different: it clears the description or the colour.
 */
const changesBody = v.object({
  ...v.partial(v.object({ ...fields, archived: v.boolean() })).entries,
  baseRev: v.number(),
});
/**
 * Just the outer fields are optional. Whoever sends `autoAssign` has to send both `mode` and
 * `before`.
 */
const extrasBody = v.partial(
  v.object({
    color2: colour,
    mentionable: v.boolean(),
    autoAssign: v.object({
      mode: v.picklist(["none", "everyone", "joined_before"]),
      before: v.nullable(moment),
    }),
  }),
);
const everyoneBody = v.object({ permissions: capabilities, baseRev });
const orderBody = v.object({ roleIds: v.pipe(v.array(v.string()), v.maxLength(1000)), baseRev });

const STALE = "Somebody else has changed this role. Look again before you save.";

export function roleRoutes(service: Service): Routes {
  const { roles, orgs } = orgTables(service);
  const open = (call: Call) => standingIn(service, call.param("org"), signedInUser(service, call).user.id);
  return {
    "GET /v1/orgs/:org/roles": (call) => {
      const standing = open(call);
      demandRoles(standing);
      const withArchived = call.url.searchParams.get("includeArchived") === "true";
      return describeRoles(service, standing, withArchived);
    },

    "POST /v1/orgs/:org/roles": async (call) => {
      // `requestId` is split off here so that it doesn't end up in the stored role.
      const { requestId, ...given } = await call.json(newRoleBody);
      const standing = open(call);
      checkManages(standing);
      // The id is made from the person, the request and the community, so a repeated request
      // arrives at the same id and finds the role already there. The right to manage roles is
      // checked before that, for repeats too.
      const id = idOfRequest("rol", standing.userId, requestId, standing.org.id);
      // The answer to the first attempt may have been lost.
      const role = roles.get(id) ?? createRole(service, standing, id, given);
      return { role: describeRole(service, standing, role) };
    },

    "PUT /v1/orgs/:org/roles/everyone": async (call) => {
      const { permissions, baseRev } = await call.json(everyoneBody);
      const standing = open(call);
      const { org, rights, userId } = standing;
      checkManages(standing);
      const before = everyonePermissions(org);
      checkBase(baseRev, before);
      // Taking a capability from everyone may take it from the person who does so as well. What
      // they took is therefore added to their rights in the check below, so that they can give it
      // back.
      const own = takenBy(org, userId);
      if (!mayGiveEveryone(new Set([...rights, ...own]), before, permissions)) throw beyondPowers();
      // What was there before, or was already noted for this person, and is missing now. Going
      // from A and B to A alone notes B; when the same person then sends A and B, B is no longer
      // missing and the note is empty.
      const keys = [...new Set([...before, ...own])].filter((key) => !permissions.includes(key));
      const everyone = {
        permissions: [...new Set(permissions)],
        updatedAt: service.now(),
        taken: { by: userId, keys },
      };
      const powers = describePowers({ permissions: [...before], denies: [] }, { permissions, denies: [] });
      change(service, standing, "role.update", ["@everyone", ...powers].join(" · "), () => {
        const record = orgs.update(org.id, { everyone });
        // Channels are synced just when one of the opening capabilities was added or taken away,
        // and with the updated record, since `org` still holds the old permissions.
        if (OPENING_CHANNELS.some((key) => before.includes(key) !== permissions.includes(key))) {
          syncChannels(service, record);
        }
      });
      return { everyone: describeEveryone({ ...org, everyone }, userId) };
    },

    "PUT /v1/orgs/:org/roles/order": async (call) => {
      const { roleIds, baseRev } = await call.json(orderBody);
      const standing = open(call);
      checkManages(standing);
      // Archived roles have no part in the order: the list sent must hold the active ones and no
      // others.
      const before = activeRoles(service, standing.org);
      checkBase(
        baseRev,
        before.map(({ id }) => id),
      );
      // Unknown ids drop out here and a repeated id yields the same object twice, which the next
      // check uses. With roles a, b and c, the list a, b, b leaves two distinct roles and a, b, x
      // leaves two as well, so both are refused.
      const after = roleIds.flatMap((id) => before.find((role) => role.id === id) ?? []);
      if (roleIds.length !== before.length || new Set(after).size !== before.length) {
        throw new ApiFailure(409, "stale_order", "The roles have changed meanwhile. Look again.");
      }
      change(service, standing, "role.order", findMoved(before, after)?.name ?? null, () => {
        // Numbers the active roles anew from 0, which also closes gaps left by archived ones.
        for (const [position, { id }] of after.entries()) roles.update(id, { position });
      });
      return { ok: true };
    },

    "PATCH /v1/roles/:role": async (call) => {
      // The body is awaited first. Nothing after it is awaited, so no other request can come
      // between comparing the revision and saving.
      const { baseRev, ...changes } = await call.json(changesBody);
      const { role, standing } = editedRole(service, call);
      if (baseRev !== role.rev) throw new ApiFailure(409, "stale_role", STALE);
      // A copy, because the checks, the log and `saveRole` all need the role as it was beside the
      // role as it will be.
      const next = { ...role, ...changes, rev: role.rev + 1 };
      checkChange(standing, role, next);
      if (restrictsLeaders(service, standing, role, next)) {
        const message = "People above you have this role, so you can't restrict it.";
        throw new ApiFailure(403, "forbidden", message);
      }
      if (role.archived !== next.archived && !mayEndOrRevive(service, standing, role)) throw beyondPowers();
      // Sending the state the role already has changes nothing here, so an archived role keeps the
      // name of whoever archived it.
      if (role.archived !== next.archived) next.archivedBy = next.archived ? standing.userId : undefined;
      // Archived roles don't count towards the limit and their old position may be taken, so a
      // role that comes back needs room and goes to the end.
      if (role.archived && !next.archived) {
        checkRoom(service, standing.org);
        next.position = lastPosition(service, standing.org);
      }
      const action =
        role.archived === next.archived ? "role.update" : next.archived ? "role.archive" : "role.restore";
      change(service, standing, action, describeRoleChange(role, next), () => {
        saveRole(service, standing.org, role, next);
      });
      return { role: describeRole(service, standing, next) };
    },

    "PUT /v1/roles/:role/extras": async (call) => {
      const extras = await call.json(extrasBody);
      const { role, standing } = editedRole(service, call);
      // Whoever still has the role as it was must not save over this.
      const next = { ...role, ...extras, rev: role.rev + 1 };
      checkChange(standing, role, next);
      // Read from `next`, so when `autoAssign` wasn't sent these are the stored values and
      // `isGiven` is false.
      const { mode, before } = next.autoAssign;
      const isGiven = mode !== role.autoAssign.mode || before !== role.autoAssign.before;
      // Ending the automatic giving needs no right to hand the role on; starting or altering it
      // does.
      if (isGiven && mode !== "none" && !mayHandOn(service, standing, role)) throw beyondPowers();
      change(service, standing, "role.update", describeRoleChange(role, next), () => {
        roles.put(next);
        // Runs after the role is stored and within the same transaction, also when the mode has
        // become "none".
        if (isGiven) giveToAll(service, next);
      });
      return { roleId: role.id, extras: describeExtras(next), rev: next.rev };
    },

    "DELETE /v1/roles/:role": (call) => {
      const { role, standing } = editedRole(service, call);
      if (!role.archived) throw new ApiFailure(409, "role_in_use", "Archive the role before you delete it.");
      change(service, standing, "role.delete", role.name, () => {
        // The holders lose the role in the same transaction that removes it, so nobody is left
        // with a role that no longer exists.
        takeFromAll(service, role);
        roles.remove(role.id);
      });
      return { ok: true };
    },
  };
}

/** The change and its line in the log are kept together or not at all. */
function change(
  service: Service,
  { org, userId }: Standing,
  action: string,
  detail: string | null,
  work: () => void,
): void {
  service.store.together(() => {
    work();
    log(service, org.id, userId, { action, detail });
  });
  // Comes after the transaction: if `work` or the log entry throws, nothing is announced.
  announceOrg(service, org.id);
}

type NewRole = Omit<v.InferOutput<typeof newRoleBody>, "requestId">;

/**
 * Checks the right and the room itself, so it can be called from outside the route. The caller
 * supplies the id and must have made sure that it isn't in use, since the record is simply put.
 */
export function createRole(service: Service, standing: Standing, id: string, given: NewRole): RoleRecord {
  const { org } = standing;
  checkManages(standing);
  checkRoom(service, org);
  // The order counts: what stands above `given` are defaults it may replace, while the fields
  // below it are set here whatever was given.
  const role: RoleRecord = {
    description: null,
    color: null,
    permissions: [],
    denies: [],
    hoist: false,
    ...given,
    id,
    orgId: org.id,
    color2: null,
    mentionable: false,
    autoAssign: { mode: "none", before: null },
    archived: false,
    position: lastPosition(service, org),
    rev: 1,
  };
  checkChange(standing, null, role);
  change(service, standing, "role.create", describeRoleChange(null, role), () =>
    orgTables(service).roles.put(role),
  );
  return role;
}

function checkRoom(service: Service, org: OrgRecord): void {
  demandRoom(service, org.id, "roles.custom", { used: () => activeRoles(service, org).length });
}

/**
 * One past the highest active position: 0, 1 and 4 give 5. The leading 0 covers a community
 * without active roles, where `Math.max` would otherwise give minus infinity.
 */
function lastPosition(service: Service, org: OrgRecord): number {
  return Math.max(0, ...activeRoles(service, org).map(({ position }) => position + 1));
}

function checkManages({ rights }: Standing): void {
  demand(rights, "roles.manage", "You can't change the roles here.");
}

/**
 * The way in for changing, extending and deleting a role. Even a new name is refused when the role
 * already carries powers the person lacks.
 */
function editedRole(service: Service, call: Call) {
  const seen = seenRole(service, call);
  checkManages(seen.standing);
  if (!holdsPowersOf(seen.role, seen.standing.rights)) {
    throw new ApiFailure(403, "forbidden", "This role carries powers beyond yours.");
  }
  return seen;
}

/**
 * Looks at the whole role as it would become, with null for `before` when it is new. Both routes
 * that change a role and the one that makes it come through here, so no rule depends on which of
 * them was used.
 */
function checkChange(standing: Standing, before: RoleRecord | null, after: RoleRecord): void {
  if (!mayGive(standing, before, after)) throw beyondPowers();
  // A name that stays the same isn't checked again, so a role can still be edited if its name
  // would be refused today.
  const problem = after.name === before?.name ? null : roleNameProblem(after.name);
  if (problem) throw new ApiFailure(400, "invalid_name", problem);
  // Catches both directions: giving powers to an automatic role, and making a role with powers
  // automatic. A single restriction is enough, as 0 permissions and 1 denial add up to 1.
  if (after.autoAssign.mode !== "none" && after.permissions.length + after.denies.length > 0) {
    const message = "A role given automatically can't carry permissions or restrictions.";
    throw new ApiFailure(400, "role_with_powers", message);
  }
}
