/** The roles of a community, and the catalogue of all that a role can allow. */
import * as v from "valibot";
import { lenient, lenientAbsent, orNull, record, shownName, shownWords } from "../reading/record";

const flag = v.optional(v.boolean(), false);
const keys = v.array(v.string());
const noKeys = v.optional(keys, []);

export const CapabilityEntry = record({
  key: v.string(),
  category: v.string(),
  label: shownName,
  description: shownWords,
  /** An administrator's power. */
  admin: flag,
  /** No role can be given it. */
  ownerOnly: flag,
  guestAllowed: flag,
  /** A role may also take it away. */
  restrictable: flag,
});
export type CapabilityEntry = v.InferOutput<typeof CapabilityEntry>;

const RoleTemplate = record({
  key: v.string(),
  name: shownName,
  description: v.nullish(shownWords),
  color: v.nullish(v.string()),
  permissions: keys,
  denies: noKeys,
});

const AutoAssign = record({
  mode: lenient(v.picklist(["none", "everyone", "joined_before"]), "none"),
  before: orNull(v.number()),
});

export const RoleExtras = record({
  /** The second colour of a name that fades from one to the other. */
  color2: orNull(v.string()),
  mentionable: flag,
  /** Who gets the role by themselves. */
  autoAssign: v.optional(AutoAssign, { mode: "none", before: null }),
});
export type RoleExtras = v.InferOutput<typeof RoleExtras>;

export const RoleRecord = record({
  id: v.string(),
  name: shownName,
  description: v.nullish(shownWords),
  color: v.nullish(v.string()),
  icon: v.nullish(v.string()),
  permissions: keys,
  denies: noKeys,
  /** Sent back with every change: the service refuses one that began before somebody else's. */
  rev: v.number(),
  memberCount: v.optional(v.number(), 0),
  archived: flag,
  canEdit: flag,
  canAssign: flag,
  /** Whether this person may let it be given by itself, archive it and bring it back: that reaches many at once. */
  canHandOn: v.optional(v.boolean(), true),
  /** There are channels that its holders don't see because of it. */
  keepsOut: flag,
  /** Its holders stand in a group of their own. */
  hoist: flag,
  position: v.optional(v.number()),
  extras: lenientAbsent(RoleExtras),
});
export type RoleRecord = v.InferOutput<typeof RoleRecord>;

/** What every member holds. */
export const EveryonePermissions = record({
  permissions: keys,
  /** The service's own defaults. */
  standard: noKeys,
  /** All that everyone could be given. */
  allowed: noKeys,
  customized: flag,
  /** What this person has taken from everybody, and may give back without holding it any more. */
  returnable: noKeys,
  updatedAt: orNull(v.number()),
  /** Sent back when they are saved, as that of a role is. */
  rev: lenientAbsent(v.string()),
});
export type EveryonePermissions = v.InferOutput<typeof EveryonePermissions>;

const RoleLimits = record({
  activeRoles: v.optional(v.number()),
  rolesPerMember: v.optional(v.number()),
  nameMax: v.optional(v.number()),
  descriptionMax: v.optional(v.number()),
});

export const RolesAnswer = record({
  catalog: v.array(CapabilityEntry),
  templates: v.optional(v.array(RoleTemplate), []),
  baseRoles: v.optional(
    v.array(
      record({
        key: v.string(),
        name: shownName,
        permissions: keys,
        memberCount: v.optional(v.number(), 0),
      }),
    ),
    [],
  ),
  roles: v.array(RoleRecord),
  /** Of their order, sent back with a new one. */
  orderRev: lenientAbsent(v.string()),
  limits: v.optional(RoleLimits, {}),
  me: record({
    /** The user's base role. */
    base: v.string(),
    permissions: keys,
    canManage: v.boolean(),
    canAssign: v.boolean(),
    canDelegate: v.boolean(),
  }),
  everyone: lenientAbsent(EveryonePermissions),
});
export type RolesAnswer = v.InferOutput<typeof RolesAnswer>;

export const RoleMemberEntry = record({
  id: v.string(),
  username: shownName,
  displayName: shownName,
  orgRole: v.string(),
  assignedAt: v.number(),
  /** Whether the user may act on them, as far as their powers say. */
  answersToMe: v.optional(v.boolean(), true),
});
export type RoleMemberEntry = v.InferOutput<typeof RoleMemberEntry>;
