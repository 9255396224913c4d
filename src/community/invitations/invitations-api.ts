/** Invitations into a community, from the side of those who invite and of those who come. */
import * as v from "valibot";
import { Org } from "../../../contract/communities/community-records";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import {
  integer,
  lenient,
  list,
  lowerCaseColour,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import { enterCommunity } from "../members/entering";

const place = orNull(record({ id: v.string(), name: shownName }));

export const InvitePreview = record({
  org: record({
    id: v.string(),
    name: shownName,
    description: orNull(shownWords),
    memberCount: v.optional(integer),
    accent: lenient(lowerCaseColour, null),
    bannerRev: orNull(v.number()),
  }),
  role: v.string(),
  branch: place,
  team: place,
  alreadyMember: v.boolean(),
  banned: v.optional(v.boolean(), false),
  invitesPaused: v.optional(v.boolean(), false),
});
export type InvitePreview = v.InferOutput<typeof InvitePreview>;

export const InviteRecord = record({
  id: v.string(),
  /** The end of the code; the whole one is told only to its maker, once. */
  hint: v.string(),
  role: v.string(),
  branchId: orNull(v.string()),
  teamId: orNull(v.string()),
  maxUses: orNull(integer),
  uses: v.optional(integer, 0),
  createdAt: v.number(),
  expiresAt: orNull(v.number()),
  status: v.string(),
  createdBy: orNull(v.string()),
  createdByName: orNull(v.string()),
});
export type InviteRecord = v.InferOutput<typeof InviteRecord>;

export const NewInvite = record({
  id: v.string(),
  code: v.string(),
  role: v.string(),
  maxUses: integer,
  expiresAt: v.number(),
});
export type NewInvite = v.InferOutput<typeof NewInvite>;

const OrgAnswer = record({ org: Org });
const InvitesAnswer = record({ invites: v.array(InviteRecord) });
const InviteAnswer = record({ invite: NewInvite });
const StandingAnswer = record({ invite: record({ id: v.string(), code: v.string() }) });

export function previewInvite({ api }: ApiOwner, code: string): Promise<InvitePreview> {
  return api.json("POST", "/v1/invites/preview", InvitePreview, { body: { code } });
}

export async function acceptInvite(engine: Engine, code: string): Promise<Org> {
  const { org } = await engine.api.json("POST", "/v1/invites/accept", OrgAnswer, { body: { code } });
  await enterCommunity(engine, org);
  return org;
}

export async function fetchInvites({ api }: ApiOwner, orgId: string): Promise<InviteRecord[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/invites`, InvitesAnswer)).invites;
}

export interface InviteTerms {
  role: string;
  branchId: string | null;
  teamId: string | null;
  maxUses: number;
  expiresInHours: number;
  /** A further role, which guests can't have. */
  roleId?: string;
  guestDays?: number;
}

export async function createInvite({ api }: ApiOwner, orgId: string, terms: InviteTerms): Promise<NewInvite> {
  return (await api.json("POST", path`/v1/orgs/${orgId}/invites`, InviteAnswer, { body: terms })).invite;
}

/** The code of the community's standing invitation, which is made when it is first asked for. */
export async function createStandardInvite({ api }: ApiOwner, orgId: string): Promise<string> {
  return (await api.json("POST", path`/v1/orgs/${orgId}/invites/standard`, StandingAnswer)).invite.code;
}

export async function revokeInvite({ api }: ApiOwner, inviteId: string): Promise<void> {
  await api.call("DELETE", path`/v1/invites/${inviteId}`);
}

const AddedAnswer = record({
  results: list(
    record({ userId: v.string(), outcome: v.picklist(["added", "already_member", "not_available"]) }),
    MEMBER_LIMITS.addedAtOnce,
  ),
});
export type AddOutcome = v.InferOutput<typeof AddedAnswer>["results"][number]["outcome"];

/** Somebody who doesn't let this user add them is "not_available", and can still follow a link. */
export async function addMembersDirectly(
  { api }: ApiOwner,
  orgId: string,
  userIds: readonly string[],
): Promise<v.InferOutput<typeof AddedAnswer>["results"]> {
  const body = { userIds: [...new Set(userIds)].slice(0, MEMBER_LIMITS.addedAtOnce) };
  return (await api.json("POST", path`/v1/orgs/${orgId}/members`, AddedAnswer, { body })).results;
}
