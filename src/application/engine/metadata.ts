/** What the service tells of itself, the signed-in user and their places, and how the state takes it in. */
import * as v from "valibot";
import type { ApiOwner } from "../api/api";
import { fetchServerInfo } from "../api/server-api";
import { Conversation, Org } from "../records/conversations";
import { UserProfile } from "../records/people";
import { record } from "../records/reading";
import type { ServerInfo } from "../records/server";
import type { AppState, OwnRecord } from "../state/app-state";
import { mergeUserRecord } from "../state/state-changes";

const OwnProfileAnswer = record({ user: UserProfile });
const OrgsAnswer = record({ orgs: v.array(Org) });
const ConversationsAnswer = record({ conversations: v.array(Conversation) });

export interface Metadata {
  server: ServerInfo;
  user: UserProfile;
  orgs: Org[];
  conversations: Conversation[];
}

export async function fetchMetadata({ api }: ApiOwner): Promise<Metadata> {
  const [server, { user }, { orgs }, { conversations }] = await Promise.all([
    fetchServerInfo(api),
    api.json("GET", "/v1/users/me", OwnProfileAnswer),
    api.json("GET", "/v1/orgs", OrgsAnswer),
    api.json("GET", "/v1/conversations", ConversationsAnswer),
  ]);
  return { server, user, orgs, conversations };
}

export function applyMetadata(state: AppState, { server, user, orgs, conversations }: Metadata): AppState {
  const users = { ...state.users };
  for (const member of conversations.flatMap(({ members }) => members ?? [])) {
    users[member.id] = mergeUserRecord(member, users[member.id]);
  }
  users[user.id] = {
    id: user.id,
    username: user.username,
    displayName: user.displayName,
    avatarColor: user.avatarColor,
    statusText: user.statusText,
    online: true,
    photoRev: user.photoRev,
    pronouns: user.pronouns,
    avatarMedia: user.avatarMedia,
    profileStyle: user.profileStyle,
    tag: user.tag,
  };
  return {
    ...state,
    server,
    synced: true,
    users,
    calls: callsOf(conversations),
    orgs,
    conversations: Object.fromEntries(conversations.map((conversation) => [conversation.id, conversation])),
    me: state.me && withProfile(state.me, user),
  };
}

function withProfile(me: OwnRecord, user: UserProfile): OwnRecord {
  return {
    ...me,
    username: user.username,
    displayName: user.displayName,
    avatarColor: user.avatarColor,
    statusText: user.statusText,
    statusEmoji: user.statusEmoji,
    statusExpiresAt: user.statusExpiresAt,
    notificationsPausedUntil: user.notificationsPausedUntil,
    presenceMode: user.presenceMode,
    presenceUntil: user.presenceUntil,
    pronouns: user.pronouns,
    profileBanner: user.profileBanner,
  };
}

function callsOf(conversations: readonly Conversation[]): AppState["calls"] {
  const calls: Record<string, AppState["calls"][string]> = {};
  for (const { id: conversationId, activeCall, voice } of conversations) {
    if (!activeCall) continue;
    calls[conversationId] = {
      id: activeCall.id,
      conversationId,
      createdBy: "",
      video: activeCall.video,
      state: activeCall.state,
      createdAt: activeCall.startedAt,
      endedAt: null,
      endReason: null,
      voiceRoom: voice,
      hands: [],
      sharing: [],
    };
  }
  return calls;
}
