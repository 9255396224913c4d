/** Communities with their roles, members and channels, as the service keeps them. */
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
  everyone: { permissions: Capability[]; updatedAt: number } | null;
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
}

export interface InvitationRecord {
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
  at: number;
}
