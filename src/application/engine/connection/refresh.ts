/** Keeps the account's metadata in step with the service: itself, the user, their communities and conversations. */

import * as v from "valibot";
import { ApiError } from "../../api/api";
import { fetchServerInfo } from "../../api/server-api";
import { errorMessageOr } from "../../readable-error";
import { Conversation, Org } from "../../records/conversations";
import { UserProfile } from "../../records/people";
import { record } from "../../records/reading";
import type { ServerInfo } from "../../records/server";
import type { AppState, KnownUser, OwnRecord } from "../../state/app-state";
import { hasServerFeature } from "../../state/server-features";
import { mergeUserRecord } from "../../state/state-changes";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, engineMemory } from "../engine";
import { updateSince } from "./presences";
import { SharedLoad } from "./shared-load";

const OwnProfileAnswer = record({ user: UserProfile });
const OrgsAnswer = record({ orgs: v.array(Org) });
const ConversationsAnswer = record({ conversations: v.array(Conversation) });

const checkedIn = engineMemory(() => ({ live: null as AbortSignal | null }));
const refreshes = engineMemory((engine) => new SharedLoad(() => refreshMetadata(engine)));

/** Never fails: what can't be loaded stays as it was. */
export function refreshAll(engine: Engine): Promise<void> {
  return refreshes(engine).join();
}

/** After a change made on the service, which a refresh that is already under way may have missed. */
export function refreshAfterChange(engine: Engine): Promise<void> {
  return refreshes(engine).again();
}

async function refreshMetadata(engine: Engine): Promise<void> {
  const { live } = engine;
  try {
    const began = performance.now();
    const metadata = await fetchMetadata(engine);
    if (live.aborted) return;
    updateSince(engine, began, (state) => applyMetadata(state, metadata));
    for (const area of engine.areas) area.refreshed?.(engine);
    checkIn(engine);
  } catch (error) {
    // An ended session has a screen of its own, and being offline is shown by the connection.
    const isTold = error instanceof ApiError && (error.isUnreachable || error.status === 401);
    if (!isTold && !live.aborted) {
      engine.notice("error", errorMessageOr(error, "Couldn't load your conversations."));
    }
  }
}

/** Once each time that the account goes live: the service counts the days on which the user was there. */
function checkIn(engine: Engine): void {
  const { state, api, live } = engine;
  if (checkedIn(engine).live === live || !hasServerFeature(state.get(), "points")) return;
  checkedIn(engine).live = live;
  // The next start tells it again.
  void api.call("POST", "/v2/points/checkin").catch(() => {});
}

interface Metadata {
  server: ServerInfo;
  user: UserProfile;
  orgs: Org[];
  conversations: Conversation[];
}

async function fetchMetadata({ api }: Engine): Promise<Metadata> {
  const [server, { user }, { orgs }, { conversations }] = await Promise.all([
    fetchServerInfo(api),
    api.json("GET", "/v1/users/me", OwnProfileAnswer),
    api.json("GET", "/v1/orgs", OrgsAnswer),
    api.json("GET", "/v1/conversations", ConversationsAnswer, { isLarge: true }),
  ]);
  return { server, user, orgs, conversations };
}

export function applyMetadata(state: AppState, { server, user, orgs, conversations }: Metadata): AppState {
  const users = { ...state.users };
  for (const member of conversations.flatMap(({ members }) => members ?? [])) {
    users[member.id] = mergeUserRecord(member, users[member.id]);
  }
  users[user.id] = ownUser(user);
  const byId = Object.fromEntries(conversations.map((conversation) => [conversation.id, conversation]));
  return {
    ...state,
    server: keepUnchanged(state.server, server),
    synced: true,
    users: keepUnchanged(state.users, users),
    calls: keepUnchanged(state.calls, callsOf(conversations)),
    // Always new: what belongs to a community, but isn't in its record, loads again with it.
    orgs,
    conversations: keepUnchanged(state.conversations, byId),
    me: state.me && keepUnchanged(state.me, withProfile(state.me, user)),
  };
}

function ownUser(user: UserProfile): KnownUser {
  const { id, username, displayName, avatarColor, statusText, photoRev } = user;
  const { pronouns, avatarMedia, profileStyle, tag } = user;
  const shown = { id, username, displayName, avatarColor, statusText, photoRev };
  return { ...shown, online: true, pronouns, avatarMedia, profileStyle, tag };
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
