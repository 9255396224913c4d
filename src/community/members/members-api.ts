/** The people of a community: who they are there, and what a moderator may change about it. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import { cutText } from "../../../contract/text/cutting";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { MemberRecord } from "../org-records";

const LONGEST_SEARCH = 40;

const MembersAnswer = record({ members: v.array(MemberRecord) });

/** Everybody, or those whose name holds the words. */
export async function fetchCommunityMembers(
  { api }: ApiOwner,
  orgId: string,
  words = "",
): Promise<MemberRecord[]> {
  // By characters: half an emoji is no text that a path could hold.
  const q = cutText(words.trim(), LONGEST_SEARCH) || null;
  const place = withQuery(path`/v1/orgs/${orgId}/members`, { q });
  return (await api.json("GET", place, MembersAnswer, { isLarge: true })).members;
}

export async function updateMember(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  changes: { role?: string; title?: string | null },
): Promise<void> {
  await api.call("PATCH", path`/v1/orgs/${orgId}/members/${userId}`, { body: changes });
}

export async function removeMember({ api }: ApiOwner, orgId: string, userId: string): Promise<void> {
  await api.call("DELETE", path`/v1/orgs/${orgId}/members/${userId}`);
}

/** When a guest leaves by itself; null for no end. */
export async function setMemberExpiry(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  expiresAt: number | null,
): Promise<void> {
  await api.call("PUT", path`/v1/orgs/${orgId}/members/${userId}/expiry`, { body: { expiresAt } });
}
