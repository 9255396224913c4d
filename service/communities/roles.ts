/** The custom roles of a community, and what all of its members hold. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { log } from "./activity";
import { CAPABILITIES } from "./capabilities";
import {
  activeRoles,
  describeEveryone,
  describeExtras,
  describeRole,
  describeRoles,
  ROLE_LIMITS,
} from "./describe-role";
import { announceOrg, syncChannels } from "./membership";
import type { RoleRecord } from "./records";
import { giveToAll, holdersOf, saveRole, seenRole, takeRole } from "./role-holders";
import { beyondPowers, isWithin, mayGive, mayGiveEveryone } from "./role-powers";
import { demand, everyonePermissions, type Standing, standingIn } from "./standing";
import { communityTables } from "./tables";

const capabilities = v.pipe(v.array(v.picklist(CAPABILITIES)), v.maxLength(CAPABILITIES.length));
const colour = v.nullable(v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i)));

const fields = {
  name: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(ROLE_LIMITS.nameMax)),
  description: v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(ROLE_LIMITS.descriptionMax))),
  color: colour,
  permissions: capabilities,
  denies: capabilities,
  hoist: v.boolean(),
};
const newRoleBody = v.object({ ...v.partial(v.object(fields)).entries, name: fields.name });
const changesBody = v.object({
  ...v.partial(v.object({ ...fields, archived: v.boolean() })).entries,
  baseRev: v.number(),
});
const extrasBody = v.partial(
  v.object({
    color2: colour,
    mentionable: v.boolean(),
    autoAssign: v.object({
      mode: v.picklist(["none", "everyone", "joined_before"]),
      before: v.nullable(v.number()),
    }),
  }),
);
const everyoneBody = v.object({ permissions: capabilities });
const orderBody = v.object({ roleIds: v.pipe(v.array(v.string()), v.maxLength(1000)) });

export function roleRoutes(service: Service): Routes {
  const { roles, orgs } = communityTables(service);
  const open = (call: Call) => standingIn(service, call.param("org"), signedInUser(service, call).user.id);
  const changed = ({ org, userId }: Standing, action: string, detail: string) => {
    log(service, org.id, userId, { action, detail });
    announceOrg(service, org.id);
  };

  return {
    "GET /v1/orgs/:org/roles": (call) => {
      const standing = open(call);
      demand(standing.rights, "roles.view", "You can't see the roles here.");
      const withArchived = call.url.searchParams.get("includeArchived") === "true";
      return describeRoles(service, standing, withArchived);
    },

    "POST /v1/orgs/:org/roles": async (call) => {
      const given = await call.json(newRoleBody);
      const standing = open(call);
      const { org } = standing;
      checkManages(standing);
      const active = activeRoles(service, org);
      if (active.length >= ROLE_LIMITS.activeRoles) {
        throw new ApiFailure(403, "limit_reached", `A community has up to ${ROLE_LIMITS.activeRoles} roles.`);
      }
      const role: RoleRecord = {
        description: null,
        color: null,
        permissions: [],
        denies: [],
        hoist: false,
        ...given,
        id: newId("rol"),
        orgId: org.id,
        color2: null,
        mentionable: false,
        autoAssign: { mode: "none", before: null },
        archived: false,
        position: Math.max(0, ...active.map(({ position }) => position + 1)),
        rev: 1,
      };
      checkChange(standing, null, role);
      roles.put(role);
      changed(standing, "role.create", role.name);
      return { role: describeRole(service, standing, role) };
    },

    "PUT /v1/orgs/:org/roles/everyone": async (call) => {
      const { permissions } = await call.json(everyoneBody);
      const standing = open(call);
      const { org, rights } = standing;
      checkManages(standing);
      const before = everyonePermissions(org);
      if (!mayGiveEveryone(rights, before, permissions)) throw beyondPowers();
      const updated = service.store.together(() => {
        const everyone = { permissions: [...new Set(permissions)], updatedAt: service.now() };
        const record = orgs.update(org.id, { everyone });
        if (before.includes("channels.view") !== permissions.includes("channels.view"))
          syncChannels(service, record);
        return record;
      });
      changed(standing, "role.update", "@everyone");
      return { everyone: describeEveryone(updated) };
    },

    "PUT /v1/orgs/:org/roles/order": async (call) => {
      const { roleIds } = await call.json(orderBody);
      const standing = open(call);
      checkManages(standing);
      const active = new Set(activeRoles(service, standing.org).map(({ id }) => id));
      if (roleIds.length !== active.size || !roleIds.every((id) => active.delete(id))) {
        throw new ApiFailure(409, "stale_order", "The roles have changed meanwhile. Look again.");
      }
      service.store.together(() => {
        for (const [position, id] of roleIds.entries()) roles.update(id, { position });
      });
      changed(standing, "role.update", "order");
      return { ok: true };
    },

    "PATCH /v1/roles/:role": async (call) => {
      const { baseRev, ...changes } = await call.json(changesBody);
      const { role, standing } = editedRole(service, call);
      if (baseRev !== role.rev) {
        throw new ApiFailure(
          409,
          "stale_role",
          "Somebody else has changed this role. Look again before you save.",
        );
      }
      const next = { ...role, ...changes, rev: role.rev + 1 };
      checkChange(standing, role, next);
      saveRole(service, standing.org, role, next);
      changed(standing, "role.update", next.name);
      return { role: describeRole(service, standing, next) };
    },

    "PUT /v1/roles/:role/extras": async (call) => {
      const extras = await call.json(extrasBody);
      const { role, standing } = editedRole(service, call);
      const next = { ...role, ...extras };
      checkChange(standing, role, next);
      service.store.together(() => {
        roles.put(next);
        if (extras.autoAssign) giveToAll(service, standing.org, next);
      });
      changed(standing, "role.update", role.name);
      return { roleId: role.id, extras: describeExtras(next) };
    },

    "DELETE /v1/roles/:role": (call) => {
      const { role, standing } = editedRole(service, call);
      if (!role.archived) throw new ApiFailure(409, "role_in_use", "Archive the role before you delete it.");
      service.store.together(() => {
        for (const { userId } of holdersOf(service, role)) takeRole(service, standing.org, role, userId);
        roles.remove(role.id);
      });
      changed(standing, "role.delete", role.name);
      return { ok: true };
    },
  };
}

function checkManages({ rights }: Standing): void {
  demand(rights, "roles.manage", "You can't change the roles here.");
}

function editedRole(service: Service, call: Call) {
  const seen = seenRole(service, call);
  checkManages(seen.standing);
  if (!isWithin(seen.role, seen.standing.rights)) {
    throw new ApiFailure(403, "forbidden", "This role carries powers beyond yours.");
  }
  return seen;
}

function checkChange(standing: Standing, before: RoleRecord | null, after: RoleRecord): void {
  if (!mayGive(standing, before, after)) throw beyondPowers();
  if (after.autoAssign.mode !== "none" && after.permissions.length + after.denies.length > 0) {
    const message = "A role given automatically can't carry permissions or restrictions.";
    throw new ApiFailure(400, "role_with_powers", message);
  }
}
