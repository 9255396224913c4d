/** Opening, joining and listing conversations. */
import * as v from "valibot";
import { Conversation, OrgActivityEntry } from "../records/conversations";
import { UserSummary } from "../records/people";
import { record } from "../records/reading";
import type { ApiOwner } from "./api";

const ConversationAnswer = record({ conversation: Conversation });
const ChannelsAnswer = record({ channels: v.array(Conversation) });
const MembersAnswer = record({ members: v.array(UserSummary) });
const ActivityAnswer = record({ activity: v.array(OrgActivityEntry) });

/** Answers the id also when the conversation has become invisible to the user meanwhile. */
export async function openDirectConversation(
  engine: ApiOwner & { ensureConversation(conversationId: string): Promise<unknown> },
  userId: string,
): Promise<string> {
  const body = { userId };
  const { conversation } = await engine.api.json("POST", "/v1/conversations/dm", ConversationAnswer, {
    body,
  });
  await engine.ensureConversation(conversation.id);
  return conversation.id;
}

/** Only the request: the caller brings its own state up to date. */
export async function requestToJoin({ api }: ApiOwner, conversationId: string): Promise<Conversation> {
  const path = `/v1/conversations/${encodeURIComponent(conversationId)}/join`;
  return (await api.json("POST", path, ConversationAnswer)).conversation;
}

export async function joinConversation(
  engine: ApiOwner & { refreshAll(): Promise<unknown> },
  conversationId: string,
): Promise<void> {
  await requestToJoin(engine, conversationId);
  await engine.refreshAll();
}

export async function listOrgChannels(
  { api }: ApiOwner,
  orgId: string,
  withArchived = false,
): Promise<Conversation[]> {
  const query = withArchived ? "?includeArchived=true" : "";
  const path = `/v1/orgs/${encodeURIComponent(orgId)}/channels${query}`;
  return (await api.json("GET", path, ChannelsAnswer)).channels;
}

export async function fetchOrgActivity({ api }: ApiOwner, orgId: string): Promise<OrgActivityEntry[]> {
  const path = `/v1/orgs/${encodeURIComponent(orgId)}/activity`;
  return (await api.json("GET", path, ActivityAnswer)).activity;
}

export async function fetchConversationMembers(
  { api }: ApiOwner,
  conversationId: string,
): Promise<UserSummary[]> {
  const path = `/v1/conversations/${encodeURIComponent(conversationId)}/members`;
  return (await api.json("GET", path, MembersAnswer)).members;
}
