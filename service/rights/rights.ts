/**
 * Who may do what in a community and its channels. Everybody holds what every member holds, and custom roles add to it;
 * what a role restricts wins over what another grants. Categories change the result for their channels, and channels
 * for themselves. Owners keep every power, and no place takes anything from admins.
 */
import { memberSubject } from "../../contract/communities/rule-subjects";
import { CAPABILITIES, type Capability, capabilityEntry } from "./capabilities";
import type { BaseRole, ChannelSettings, MemberRecord, Overwrite, RoleRecord } from "./records";

export type Rights = ReadonlySet<Capability>;

/** What decides about a member's rights. */
export interface Holder {
  userId: string;
  role: BaseRole;
  /** The custom roles, without archived ones. */
  roles: readonly Pick<RoleRecord, "id" | "permissions" | "denies">[];
  /** What they can't do for now, whatever their roles say. */
  lost?: readonly Capability[];
}

/** What every member holds unless the community decides otherwise. */
export const STANDARD_PERMISSIONS: readonly Capability[] = [
  "channels.view",
  "roles.view",
  "members.view",
  "members.nickname",
  "messages.post",
  "messages.embed",
  "messages.attach",
  "messages.voice",
  "messages.react",
  "messages.polls",
  "messages.big_text",
  "messages.history",
  "threads.create",
  "threads.post",
  "voice.connect",
  "voice.speak",
];

const ADMIN_PERMISSIONS = CAPABILITIES.filter(
  (key) => key !== "roles.delegate" && !capabilityEntry(key).ownerOnly,
);

const isForGuests = (key: Capability) => capabilityEntry(key).guestAllowed === true;

export function basePermissions(role: BaseRole, everyone: readonly Capability[]): readonly Capability[] {
  if (role === "OWNER") return CAPABILITIES;
  if (role === "ADMIN") return ADMIN_PERMISSIONS;
  return role === "GUEST" ? everyone.filter(isForGuests) : everyone;
}

export function leads({ role }: Pick<Holder, "role">): boolean {
  return role === "OWNER" || role === "ADMIN";
}

export function communityRights(holder: Holder, everyone: readonly Capability[]): Rights {
  const rights = new Set(basePermissions(holder.role, everyone));
  if (holder.role === "OWNER") return rights;
  for (const { permissions } of holder.roles) for (const key of permissions) rights.add(key);
  for (const { denies } of holder.roles) for (const key of denies) rights.delete(key);
  return withinRole(rights, holder);
}

/** The rights in a place with these overwrites. The more exactly one names somebody, the later it has its say. */
export function rightsWithin(rights: Rights, holder: Holder, overwrites: readonly Overwrite[]): Rights {
  if (overwrites.length === 0 || leads(holder)) return rights;
  const result = new Set(rights);
  const roleIds = new Set(holder.roles.map(({ id }) => id));
  const own = overwrites.find(({ subject }) => subject === memberSubject(holder.userId));
  const steps = [
    overwrites.filter(({ subject }) => subject === "everyone"),
    overwrites.filter(({ subject }) => roleIds.has(subject)),
    own ? [own] : [],
  ];
  for (const step of steps) {
    for (const overwrite of step) for (const key of givenBy(overwrite)) result.add(key);
    for (const { deny } of step) for (const key of deny) result.delete(key);
  }
  if (own?.kept) {
    const given = new Set([...rights, ...steps.flat().flatMap(givenBy)]);
    for (const key of stillKept(own, holder, given, result)) result.add(key);
  }
  return withinRole(result, holder);
}

/** Without what somebody has kept for themselves. */
function givenBy({ allow, kept }: Overwrite): readonly Capability[] {
  return kept ? allow.filter((key) => !kept.includes(key)) : allow;
}

/**
 * What somebody kept when they took it from others goes with the right that it came from: they would have to hold it but for
 * the rules of this place, and still decide about these.
 */
function stillKept(
  { allow, deny, kept = [] }: Overwrite,
  holder: Holder,
  given: Rights,
  left: Rights,
): readonly Capability[] {
  const own = allow.filter((key) => kept.includes(key) && given.has(key) && !deny.includes(key));
  return own.includes("channels.visibility") || decidesAccess(holder, left) ? own : [];
}

/** A time-out takes this right for a while, and yet no channel that somebody sees by it. */
function decidesAccess({ roles, lost = [] }: Holder, rights: Rights): boolean {
  const key = "channels.visibility";
  return (
    rights.has(key) || (lost.includes(key) && roles.some(({ permissions }) => permissions.includes(key)))
  );
}

/** What a rule that names somebody allows them as long as these are their rights there. */
export function allowedNow(
  { allow, kept }: Overwrite,
  holder: Holder,
  rights: Rights,
): readonly Capability[] {
  if (!kept) return allow;
  const isDeciding = decidesAccess(holder, rights);
  return allow.filter((key) => !kept.includes(key) || (isDeciding && rights.has(key)));
}

function withinRole(rights: Set<Capability>, { role, lost = [] }: Holder): Rights {
  for (const key of lost) rights.delete(key);
  return role === "GUEST" ? new Set([...rights].filter(isForGuests)) : rights;
}

/** What a channel takes over from its category. Nobody gets into a private channel, or out of it, through that. */
export function inheritedOverwrites(
  { kind }: Pick<ChannelSettings, "kind">,
  overwrites: readonly Overwrite[],
): readonly Overwrite[] {
  if (kind !== "PRIVATE") return overwrites;
  const withoutView = (keys: readonly Capability[]) => keys.filter((key) => key !== "channels.view");
  return overwrites.map((overwrite) => {
    return { ...overwrite, allow: withoutView(overwrite.allow), deny: withoutView(overwrite.deny) };
  });
}

/** Whoever holds one of these looks after the others. */
export const KEEPING_ORDER = [
  "workspace.edit",
  "members.timeout",
  "members.ban",
  "members.remove",
  "reports.view",
] as const;

/** What decides about who is in which channels. */
export const OPENING_CHANNELS: readonly Capability[] = [
  "channels.view",
  "channels.visibility",
  ...KEEPING_ORDER,
];

export function keepsOrder({ rights }: { rights: Rights }): boolean {
  return KEEPING_ORDER.some((key) => rights.has(key));
}

/**
 * Whether somebody sees a channel, with the overwrites of its category and its own. Guests and private channels need
 * more than the right: a rule that names them, or a way in of their own. Having been inside is none.
 */
export function mayView(
  { kind, overwrites }: Pick<ChannelSettings, "kind" | "overwrites">,
  holder: Holder,
  rights: Rights,
  member: Pick<MemberRecord, "wayIn"> | undefined,
): boolean {
  if (leads(holder)) return true;
  if (!rights.has("channels.view")) return false;
  const isOpen = kind !== "PRIVATE" && holder.role !== "GUEST";
  return isOpen || hasWayIn(member?.wayIn, rights) || isNamed(overwrites, holder, rights);
}

function hasWayIn(wayIn: MemberRecord["wayIn"], rights: Rights): boolean {
  return wayIn === "added" || (wayIn === "helping" && keepsOrder({ rights }));
}

function isNamed(overwrites: readonly Overwrite[], holder: Holder, rights: Rights): boolean {
  const subjects = new Set([memberSubject(holder.userId), ...holder.roles.map(({ id }) => id)]);
  return overwrites.some(
    (overwrite) =>
      subjects.has(overwrite.subject) && allowedNow(overwrite, holder, rights).includes("channels.view"),
  );
}
