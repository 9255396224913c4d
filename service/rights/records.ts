/** Communities and conversations, with the people in them and what these may do there, as the service keeps them. */
import type { Capability } from "./capabilities";

/** The base roles: every member has exactly one. */
export const BASE_ROLES = ["OWNER", "ADMIN", "MEMBER", "GUEST"] as const;
export type BaseRole = (typeof BASE_ROLES)[number];

export const BASE_ROLE_NAMES: Record<BaseRole, string> = {
  OWNER: "Owner",
  ADMIN: "Admin",
  MEMBER: "Member",
  GUEST: "Guest",
};

export interface OrgRecord {
  id: string;
  name: string;
  description: string | null;
  kind: "team" | "community";
  visibility: "private" | "public";
  joinPolicy: "invite" | "open";
  tag: string | null;
  accent: string | null;
  background: string | null;
  rules: string | null;
  links: { label: string; url: string }[];
  /** The community's own invitation link, once it has one. */
  inviteSlug: string | null;
  startChannelId: string | null;
  photoRev: number | null;
  bannerRev: number | null;
  guestsAllowed: boolean;
  guestMaxDays: number | null;
  /** What every member holds; null for the service's own defaults. */
  everyone: {
    permissions: Capability[];
    updatedAt: number;
    /** What somebody has taken from everybody, and so from themselves. They may give it back. */
    taken?: { by: string; keys: Capability[] };
  } | null;
  createdAt: number;
  /** Whoever made it sends this again when the answer was lost. */
  requestId: string;
}

export interface OrgMemberRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
  role: BaseRole;
  roleIds: string[];
  nickname: string | null;
  title: string | null;
  joinedAt: number;
  /** When a guest leaves. */
  expiresAt: number | null;
  /** A program stands in the list of members, and doesn't count as one. */
  isBot?: true;
}

export interface RoleRecord {
  id: string;
  orgId: string;
  name: string;
  description: string | null;
  color: string | null;
  color2: string | null;
  permissions: Capability[];
  denies: Capability[];
  hoist: boolean;
  mentionable: boolean;
  autoAssign: { mode: "none" | "everyone" | "joined_before"; before: number | null };
  archived: boolean;
  /** Whoever has archived it may take that back. */
  archivedBy?: string;
  position: number;
  rev: number;
}

export interface RoleHolderRecord {
  /** The role's and the user's. */
  id: string;
  roleId: string;
  userId: string;
  assignedAt: number;
}

export interface CategoryRecord {
  id: string;
  orgId: string;
  name: string;
  position: number;
  overwrites: Overwrite[];
}

/** What a category or a channel changes for everyone, a role or a member. */
export interface Overwrite {
  /** "everyone", a role's id, or "user:" and a user's id. */
  subject: string;
  allow: Capability[];
  deny: Capability[];
  /** What of it has only been allowed so that somebody doesn't lose by their own change what they take from others. */
  kept?: Capability[];
}

export interface ChannelSettings {
  kind: "PUBLIC" | "PRIVATE" | "ANNOUNCEMENT";
  voice: boolean;
  format: "text" | "forum";
  /** Whoever may see it is in it. */
  autoJoin: boolean;
  categoryId: string | null;
  position: number;
  forumTags: { id: string; name: string }[];
  guidelines: string | null;
  slowmodeSec: number;
  textOnly: boolean;
  noGifs: boolean;
  readOnly: boolean;
  /** Who may post while it is read-only. */
  posterRoleIds: string[];
  stage: boolean;
  speakerIds: string[];
  overwrites: Overwrite[];
  /** Its last move to another category, for whoever takes that back. */
  moved?: ChannelMove;
}

export interface ChannelMove {
  /** The category that it left. */
  from: string | null;
  /** The channel's own rules before and after. */
  before: Overwrite[];
  after: Overwrite[];
  /** What its old and its new category handed on to it. */
  inherited: (readonly Overwrite[])[];
  /** When something last happened there. */
  lastTs: number | undefined;
}

/** A line of the community's log of changes. */
export interface ActivityRecord {
  id: number;
  orgId: string;
  /** Such as "channel.create". */
  action: string;
  /** The action's first word. */
  subject: string;
  actorId: string;
  target: string | null;
  detail: string | null;
  /** Whom it was done to, where the target is the place. A name in the detail would outlive its account. */
  personId?: string;
  /** The event that it was about, where the target is the room. */
  meetingId?: string;
  at: number;
}

export interface ConversationRecord {
  id: string;
  type: "DM" | "GROUP" | "CHANNEL";
  /** The community of a channel. */
  orgId: string | null;
  name: string | null;
  topic: string | null;
  archived: boolean;
  photoRev: number | null;
  createdAt: number;
  updatedAt: number;
  channel: ChannelSettings | null;
  /** Stands on a direct conversation until the person who was written to accepts it. */
  request: RequestRecord | null;
  /** Who has opened a direct conversation in which nothing has been said yet. To the other it isn't there. */
  openedBy?: readonly string[] | null;
}

export interface RequestRecord {
  from: string;
  /** How many messages have gone out so far. */
  sent: number;
}

/**
 * What has brought somebody into a conversation. They made it or have been added to it by name, or they help there for as
 * long as they keep order: either opens a channel that their rights alone don't open. Or they have come by themselves, which
 * opens nothing, and tells whom they have chosen to be with.
 */
export type WayIn = "added" | "helping" | "joined";

export interface MemberRecord {
  /** The conversation's and the user's. */
  id: string;
  conversationId: string;
  type: ConversationRecord["type"];
  userId: string;
  role: "ADMIN" | "MEMBER";
  joinedAt: number;
  /** The server time up to which the member has read. */
  readUpTo: number;
  /** The server time up to which the past stays closed to them: they, or who let them in, have begun afresh. */
  closedUpTo?: number;
  /** Some messages here are for this member alone, as `OwnLaneRecord` says of everybody. */
  hasOwnMessages: boolean;
  /** This person has declined the request, or had blocked who wrote: to them there is no such conversation. */
  isHidden: boolean;
  /** Whoever is in a channel without one was put there with everybody else. */
  wayIn?: WayIn;
}

/** Somebody has messages in a conversation that nobody else sees. They are still there when this person comes back. */
export interface OwnLaneRecord {
  /** The conversation's and the user's. */
  id: string;
  conversationId: string;
  userId: string;
}
