/** Joining and listing conversations. */
import * as v from "valibot";
import { OrgActivityEntry } from "../../../contract/communities/community-records";
import { Conversation, ConversationAnswer } from "../../../contract/conversations/conversation-records";
import { UserSummary } from "../../../contract/people/people-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "./api";
import { path, withQuery } from "./path";

const ChannelsAnswer = record({ channels: v.array(Conversation) });
const MembersAnswer = record({ members: v.array(UserSummary) });
const ActivityAnswer = record({ activity: v.array(OrgActivityEntry) });

/** Only the request: the caller brings its own state up to date. */
export async function requestToJoin({ api }: ApiOwner, conversationId: string): Promise<Conversation> {
  return (await api.json("POST", path`/v1/conversations/${conversationId}/join`, ConversationAnswer))
    .conversation;
}

export async function listOrgChannels(
  { api }: ApiOwner,
  orgId: string,
  withArchived = false,
): Promise<Conversation[]> {
  const query = { includeArchived: withArchived || null };
  return (await api.json("GET", withQuery(path`/v1/orgs/${orgId}/channels`, query), ChannelsAnswer)).channels;
}

export async function fetchOrgActivity({ api }: ApiOwner, orgId: string): Promise<OrgActivityEntry[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/activity`, ActivityAnswer)).activity;
}

export async function fetchConversationMembers(
  { api }: ApiOwner,
  conversationId: string,
): Promise<UserSummary[]> {
  const place = path`/v1/conversations/${conversationId}/members`;
  return (await api.json("GET", place, MembersAnswer, { isLarge: true })).members;
}

/** Who would still be in a channel if it became private. */
export async function fetchStaying({ api }: ApiOwner, channelId: string): Promise<UserSummary[]> {
  const place = path`/v1/conversations/${channelId}/staying`;
  return (await api.json("GET", place, MembersAnswer, { isLarge: true })).members;
}
