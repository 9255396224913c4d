/** Nobody hands on, or gives back, powers that they don't hold themselves. */
import { memberOfSubject } from "../../contract/communities/rule-subjects";
import { ticketTables } from "../bot-records/tickets";
import { ApiFailure } from "../failure";
import { membershipOf } from "../rights/access";
import { CAPABILITIES, type Capability, capabilityEntry } from "../rights/capabilities";
import { channelsIn } from "../rights/org-members";
import { moderates } from "../rights/posting-rules";
import type { BaseRole, Overwrite, RoleRecord } from "../rights/records";
import { leads, type Rights, rightsWithin } from "../rights/rights";
import { type Standing, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

type Powers = Pick<RoleRecord, "permissions" | "denies">;

/** Powers that stay with the people who look after the community. */
export const ALLOWED_FOR_EVERYONE = CAPABILITIES.filter((key) => {
  const { admin, ownerOnly } = capabilityEntry(key);
  return !admin && !ownerOnly;
});

export function beyondPowers(): ApiFailure {
  return new ApiFailure(403, "forbidden", "You can only hand on powers that you hold yourself.");
}

/**
 * Whether somebody holds all that a role gives and takes by itself: who is restricted by one can't lift that. It is enough
 * for changing a role, and for one that somebody has chosen who could hand it on.
 */
export function holdsPowersOf({ permissions, denies }: Powers, rights: ReadonlySet<Capability>): boolean {
  return [...permissions, ...denies].every((key) => rights.has(key));
}

/**
 * Whether somebody may hand a role on, or take it off people: what the rules of channels give and take through it has to be
 * theirs as well.
 */
export function mayHandOn(service: Service, standing: Standing, role: RoleRecord): boolean {
  if (!holdsPowersOf(role, standing.rights)) return false;
  return leads(standing) || !reachOfRoles(service, standing).beyond.has(role.id);
}

/**
 * An archived role reaches all of its holders at once, and may have been archived to close a channel to them. One of them
 * brings it back only if it was they who archived it.
 */
export function mayEndOrRevive(service: Service, standing: Standing, role: RoleRecord): boolean {
  const { userId, member } = standing;
  const isOwnStep = role.archived && role.archivedBy === userId && member.roleIds.includes(role.id);
  return isOwnStep || mayHandOn(service, standing, role);
}

/** Whether there are channels that people don't see because of it. */
export function keepsOut(service: Service, standing: Standing, { id, denies }: RoleRecord): boolean {
  return denies.includes("channels.view") || reachOfRoles(service, standing).closing.has(id);
}

interface Reach {
  /** The roles that reach further somewhere than this person. */
  beyond: ReadonlySet<string>;
  /** Those that keep people out of a place. */
  closing: ReadonlySet<string>;
}

/** Looked up once for as long as a request is answered. */
const knownReach = new WeakMap<Standing, Reach>();

function reachOfRoles(service: Service, standing: Standing): Reach {
  const known = knownReach.get(standing);
  if (known) return known;
  const places = placesWithRoles(service, standing);
  const rolesIn = (isMeant: (rule: Overwrite, held: Rights) => boolean) =>
    new Set(
      places.flatMap(({ rules, held }) =>
        rules.filter((rule) => isMeant(rule, held)).map(({ subject }) => subject),
      ),
    );
  const reach = {
    beyond: new Set([...rolesIn((rule, held) => !isHeld(rule, held)), ...postersBeyond(service, standing)]),
    closing: rolesIn(({ deny }) => deny.includes("channels.view")),
  };
  knownReach.set(standing, reach);
  return reach;
}

/** The categories and channels that have rules for roles, with what somebody holds there. */
function placesWithRoles(service: Service, standing: Standing): { rules: Overwrite[]; held: Rights }[] {
  const { org, userId, rights } = standing;
  const standings = new Standings(service, userId);
  const { tickets } = ticketTables(service);
  const rulesIn = ({ overwrites }: { overwrites: readonly Overwrite[] }) =>
    overwrites.filter(({ subject }) => subject !== "everyone" && memberOfSubject(subject) === null);
  const categories = orgTables(service).categories.listBy("orgId", org.id);
  const channels = channelsIn(service, org.id).flatMap((conversation) => {
    const rules = conversation.channel ? rulesIn(conversation.channel) : [];
    if (rules.length === 0) return [];
    // Whoever keeps order can join any ticket.
    const helper = tickets.get(conversation.id) && ({ wayIn: "helping" } as const);
    const isSeen = standings.sees(conversation, membershipOf(service, conversation.id, userId) ?? helper);
    const held = [...standings.at(conversation)].filter((key) => isSeen || key !== "channels.view");
    return [{ rules, held: new Set(held) }];
  });
  return [
    ...categories.map((category) => {
      return { rules: rulesIn(category), held: rightsWithin(rights, standing, category.overwrites) };
    }),
    ...channels,
  ];
}

export function seesRoles(rights: Rights): boolean {
  return (["roles.view", "roles.manage", "roles.assign"] as const).some((key) => rights.has(key));
}

/** The roles that let people post in read-only channels where this person can't. */
function postersBeyond(service: Service, { org, userId, roles }: Standing): string[] {
  const standings = new Standings(service, userId);
  return channelsIn(service, org.id).flatMap((conversation) => {
    const { readOnly = false, posterRoleIds = [] } = conversation.channel ?? {};
    const isPoster = roles.some(({ id }) => posterRoleIds.includes(id));
    return !readOnly || isPoster || moderates(standings.at(conversation)) ? [] : posterRoleIds;
  });
}

/** What people lose by a role in a place that is closed to this person is no power of theirs, unless it is the way in. */
function isHeld({ allow, deny }: Overwrite, held: Rights): boolean {
  const isClosed = !held.has("channels.view");
  return (
    allow.every((key) => held.has(key)) &&
    deny.every((key) => held.has(key) || (isClosed && key !== "channels.view"))
  );
}

/** Such roles are given by people alone. */
export function isAdministrative({ permissions }: Pick<Powers, "permissions">): boolean {
  return permissions.some((key) => capabilityEntry(key).admin || capabilityEntry(key).ownerOnly);
}

/** Looks at what a role comes to grant or restrict by a change. */
export function mayGive(
  { role, rights }: { role: BaseRole; rights: Rights },
  before: Powers | null,
  after: Powers,
): boolean {
  const mayGrant = (key: Capability) => {
    const { admin, ownerOnly } = capabilityEntry(key);
    return !ownerOnly && (!admin || rights.has("roles.delegate")) && (role === "OWNER" || rights.has(key));
  };
  const isChanged = (key: Capability) =>
    after.denies.includes(key) !== (before?.denies.includes(key) ?? false);
  return (
    after.permissions.every((key) => before?.permissions.includes(key) || mayGrant(key)) &&
    CAPABILITIES.filter(isChanged).every((key) => capabilityEntry(key).restrictable && rights.has(key))
  );
}

export function mayGiveEveryone(
  rights: Rights,
  before: readonly Capability[],
  after: readonly Capability[],
): boolean {
  return CAPABILITIES.filter((key) => before.includes(key) !== after.includes(key)).every(
    (key) => ALLOWED_FOR_EVERYONE.includes(key) && rights.has(key),
  );
}
