/** Roles as their editors see them. */
import { revisionOf } from "../list-revisions";
import { limitOf } from "../org-limits";
import { CAPABILITY_LIST, type Capability } from "../rights/capabilities";
import { countPeople } from "../rights/org-members";
import { BASE_ROLE_NAMES, BASE_ROLES, type OrgRecord, type RoleRecord } from "../rights/records";
import { basePermissions, STANDARD_PERMISSIONS } from "../rights/rights";
import { everyonePermissions, type Standing } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { ALLOWED_FOR_EVERYONE, holdsPowersOf, keepsOut, mayEndOrRevive, mayHandOn } from "./role-powers";

/**
 * Sent to the editor together with the limit on active roles, which comes from the community and
 * isn't fixed here.
 */
export const ROLE_LIMITS = { rolesPerMember: 50, nameMax: 40, descriptionMax: 200 };

/**
 * Sorted by position because describeRoles derives the revision of the order from this list.
 */
export function activeRoles(service: Service, org: OrgRecord): RoleRecord[] {
  return orgTables(service)
    .roles.listBy("orgId", org.id)
    .filter(({ archived }) => !archived)
    .sort((one, other) => one.position - other.position);
}

/**
 * Gathers all that the role editor needs in one answer, with flags worked out for the person who
 * asks. A limit of null becomes undefined, so the field is then missing from the JSON.
 */
export function describeRoles(service: Service, standing: Standing, withArchived: boolean) {
  const { org, rights } = standing;
  const archived = orgTables(service)
    .roles.listBy("orgId", org.id)
    .filter((role) => role.archived);
  const active = activeRoles(service, org);
  // Archived roles come after the active ones and aren't sorted by position. They stay out of
  // orderRev, which is therefore the same whether or not they are asked for.
  const shown = [...active, ...(withArchived ? archived : [])];
  return {
    catalog: CAPABILITY_LIST,
    templates: ROLE_TEMPLATES,
    baseRoles: BASE_ROLES.map((key) => ({
      key,
      name: BASE_ROLE_NAMES[key],
      permissions: basePermissions(key, everyonePermissions(org)),
      memberCount: countPeople(service, org.id, { role: key }),
    })),
    roles: shown.map((role) => describeRole(service, standing, role)),
    orderRev: revisionOf(active.map(({ id }) => id)),
    limits: { ...ROLE_LIMITS, activeRoles: limitOf(service, org.id, "roles.custom").limit ?? undefined },
    me: {
      base: standing.role,
      permissions: [...rights],
      canManage: rights.has("roles.manage"),
      canAssign: rights.has("roles.assign"),
      canDelegate: rights.has("roles.delegate"),
    },
    everyone: describeEveryone(org, standing.userId),
  };
}

/**
 * The keys are returned only to the person recorded as having taken them. Anybody else, or a
 * community without such a record, gets an empty list.
 */
export function takenBy({ everyone }: OrgRecord, userId: string): readonly Capability[] {
  return everyone?.taken?.by === userId ? everyone.taken.keys : [];
}

export function describeEveryone(org: OrgRecord, userId: string) {
  const permissions = everyonePermissions(org);
  // Compares without regard to order, as long as no key is listed twice. The same keys in another
  // order still count as standard; one key fewer fails on the length, and one exchanged for
  // another fails on the lookup.
  const isStandard =
    permissions.length === STANDARD_PERMISSIONS.length &&
    permissions.every((key) => STANDARD_PERMISSIONS.includes(key));
  return {
    permissions,
    standard: STANDARD_PERMISSIONS,
    allowed: ALLOWED_FOR_EVERYONE,
    customized: !isStandard,
    returnable: takenBy(org, userId),
    rev: revisionOf(permissions),
    updatedAt: org.everyone?.updatedAt,
  };
}

/**
 * The can-flags depend on who asks, so the result for one person can't be reused for another. An
 * archived role has canAssign false for everybody, while canHandOn has no such condition, since it
 * also covers bringing a role back.
 */
export function describeRole(service: Service, standing: Standing, role: RoleRecord) {
  const { id, name, description, color, permissions, denies, rev, archived, hoist, position } = role;
  const { rights } = standing;
  return {
    id,
    name,
    description,
    color,
    permissions,
    denies,
    rev,
    memberCount: orgTables(service).holdersOf.count({ roleId: id }),
    archived,
    canEdit: rights.has("roles.manage") && holdsPowersOf(role, rights),
    canAssign: rights.has("roles.assign") && !archived && mayHandOn(service, standing, role),
    canHandOn: rights.has("roles.manage") && mayEndOrRevive(service, standing, role),
    keepsOut: rights.has("roles.manage") && keepsOut(service, standing, role),
    hoist,
    position,
    extras: describeExtras(role),
  };
}

export function describeExtras({ color2, mentionable, autoAssign }: RoleRecord) {
  return { color2, mentionable, autoAssign };
}

/** What the editor offers to begin with. */
const ROLE_TEMPLATES: {
  key: string;
  name: string;
  description: string;
  color: string;
  /**
   * Typed as capabilities, so a misspelt key in a template doesn't compile.
   */
  permissions: Capability[];
}[] = [
  {
    key: "moderator",
    name: "Moderator",
    description: "Keeps conversations friendly.",
    color: "#6FBF8E",
    permissions: [
      "messages.manage",
      "threads.manage",
      "members.timeout",
      "members.remove",
      "members.approve",
      "reports.view",
    ],
  },
  {
    key: "organiser",
    name: "Organiser",
    description: "Makes channels and invites people.",
    color: "#7C9CE3",
    permissions: ["channels.create", "messages.announce", "messages.mention_all", "members.invite"],
  },
  {
    key: "stage-host",
    name: "Stage host",
    description: "Looks after voice channels.",
    color: "#E39B7B",
    permissions: ["voice.mute_members", "voice.move_members"],
  },
];
