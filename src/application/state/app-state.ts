/**
 * All live data of the signed-in account in one record. Nothing in it is ever changed in place, so that whoever
 * holds a part of it sees by its identity whether it is still the current one.
 */
import type { Org } from "../../../contract/communities/community-records";
import type { CallRecord } from "../../../contract/conversations/call-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { WorkspacePrefs } from "../../../contract/conversations/workspace-prefs";
import type { UserProfile, UserSummary } from "../../../contract/people/people-records";
import type { ServerInfo } from "../../../contract/server-info";
import { type CallState, IDLE_CALL_STATE } from "../../calls/call-state";
import type { IdentityPin } from "../account/keys/identity-directory";
import type { ConversationSummary } from "../engine/reading/conversation-summaries";
import type { CallLogEntry } from "../messages/call-outcome";
import type { LocalMessage } from "../messages/local-message";
import type { RemindersView } from "../reminders/reminders";
import type { ById } from "./by-id";

export type AppPhase =
  | "loading"
  | "ready"
  /** The session has ended; what is on the device stays readable until the user signs in again. */
  | "reauth"
  /** This device or its account has been shut out. */
  | "revoked";

export type Connection = "offline" | "connecting" | "reconnecting" | "online";

/** The signed-in user, as this device is enrolled; the service's answers add the rest. */
export interface OwnRecord
  extends Partial<
    Pick<
      UserProfile,
      | "statusEmoji"
      | "statusExpiresAt"
      | "notificationsPausedUntil"
      | "presenceMode"
      | "presenceUntil"
      | "freshStartFrom"
      | "pronouns"
      | "profileBanner"
    >
  > {
  userId: string;
  deviceId: string;
  username: string;
  displayName: string;
  identityKey: string;
  avatarColor: number;
  statusText: string | null;
  deviceFingerprint: string;
  deviceName: string;
}

/** A person as the service describes them in full. */
export type FetchedUser = Pick<
  UserSummary,
  | "id"
  | "username"
  | "displayName"
  | "avatarColor"
  | "statusText"
  | "statusEmoji"
  | "notificationsPaused"
  | "online"
  | "photoRev"
  | "presence"
  | "pronouns"
  | "avatarMedia"
  | "profileStyle"
  | "tag"
  | "bot"
>;

/** Somebody the user has met. Of people who only turned up in a message, less is known. */
export type KnownUser = Pick<FetchedUser, "id" | "username" | "displayName" | "avatarColor" | "statusText"> &
  Partial<FetchedUser>;

/** The messages of a conversation that are loaded, in display order. */
export interface MessageWindow {
  items: readonly LocalMessage[];
  /** Older messages exist. */
  hasMore: boolean;
  /** Which opening of a conversation, counted over all of them, made this window. Without one it isn't open. */
  opening?: number;
  /** The service's first page is in. */
  historyReady?: boolean;
  /** The items are the snapshot's copies. */
  preview?: boolean;
  /** Shows a stretch around one message, away from the newest. */
  detached?: boolean;
  /** The time up to which the user had read when the conversation opened with unread messages. */
  unreadAfter?: number | null;
}

export interface CategoryRecord {
  id: string;
  name: string;
  position: number;
  channelCount: number;
  canManage: boolean;
  canCreateChannels: boolean;
}

/** A community's channels, also those that the user hasn't joined. */
export interface CommunityChannelList {
  categories: readonly CategoryRecord[];
  channels: readonly Conversation[];
}

/** A bot's answer that only this user sees. */
export interface BotReply {
  interactionId: string;
  conversationId: string;
  botId: string;
  command: string;
  content: string;
  at: number;
}

export interface HistoryState {
  status: "idle" | "running" | "done" | "error" | "unsupported";
  restored: number;
  unreadable: number;
  error: string | null;
  backup: {
    mode: "off" | "on" | "needs-keys";
    /** Messages that wait to be backed up. */
    pending: number;
    lastUploadAt: number | null;
    error: string | null;
  };
}

export interface Notice {
  id: number;
  kind: "error" | "info";
  text: string;
  /** What wasn't sent or taken. The notice stays until somebody has seen to it. */
  unsent?: UnsentPlace | undefined;
}

export interface UnsentPlace {
  conversationId: string;
  threadRootId: string | null;
  /** Null while its files are on their way: they show with the conversation. */
  messageId: string | null;
  /** The message is there; what the user did to it isn't. */
  isChange?: boolean;
}

export type AppState = Readonly<{
  phase: AppPhase;
  /** Why the phase is "reauth" or "revoked", as a code. */
  phaseReason: string | null;
  me: OwnRecord | null;
  server: ServerInfo | null;
  connection: Connection;
  /** The service has answered in full at least once. */
  synced: boolean;
  orgs: readonly Org[];
  conversations: ById<Conversation>;
  local: ById<ConversationSummary>;
  /** By conversation, like typing, the calls, the thread counts and the bots' replies. */
  messages: ById<MessageWindow>;
  users: ById<KnownUser>;
  /** When each user's typing runs out. The expired entries stay: compare them with the clock. */
  typing: ById<ReadonlyMap<string, number>>;
  /** The calls that go on, with or without this device. */
  calls: ById<CallRecord>;
  /** The call of this device. */
  call: CallState;
  /** The people whose security key has changed. */
  identityAlerts: readonly IdentityPin[];
  /** By workspace. */
  nav: ById<WorkspacePrefs>;
  /** Each `…Rev` grows when data has changed that the state doesn't hold, so that its readers load again. */
  messagesRev: number;
  threadRev: number;
  /** By conversation, like the next one. */
  threadRevs: ReadonlyMap<string, number>;
  collectionRevs: ReadonlyMap<string, number>;
  /** How many replies each thread has, by its first message. */
  serverThreadCounts: ById<ReadonlyMap<string, number>>;
  callLog: readonly CallLogEntry[];
  reminders: RemindersView;
  meetingsRev: number;
  communities: ById<CommunityChannelList>;
  /** Of everything in communities that isn't in their records: what the user may do, roles, members, emoji. */
  communitiesRev: number;
  moderationRev: number;
  connectionsRev: number;
  /** Of people's profiles, and of the own account alone: its profile, points, devices and sessions. */
  profilesRev: number;
  accountRev: number;
  botReplies: ById<readonly BotReply[]>;
  /** The messages on which an action waits for the service's copy. */
  waiting: ById<true>;
  history: HistoryState;
  notices: readonly Notice[];
  /** The conversations with messages of the user's that weren't sent. */
  notSent: readonly string[];
}>;

/** Those that tell when it has changed, as a time of `performance.now()`. */
export type Revision =
  "accountRev" | "communitiesRev" | "connectionsRev" | "meetingsRev" | "moderationRev" | "profilesRev";

export const INITIAL_APP_STATE: AppState = {
  phase: "loading",
  phaseReason: null,
  me: null,
  server: null,
  connection: "offline",
  synced: false,
  orgs: [],
  conversations: {},
  local: {},
  messages: {},
  users: {},
  typing: {},
  calls: {},
  call: IDLE_CALL_STATE,
  identityAlerts: [],
  nav: {},
  messagesRev: 0,
  threadRev: 0,
  threadRevs: new Map(),
  collectionRevs: new Map(),
  serverThreadCounts: {},
  callLog: [],
  reminders: { available: false, locked: false, items: [] },
  meetingsRev: 0,
  communities: {},
  communitiesRev: 0,
  moderationRev: 0,
  connectionsRev: 0,
  profilesRev: 0,
  accountRev: 0,
  botReplies: {},
  waiting: {},
  history: {
    status: "idle",
    restored: 0,
    unreadable: 0,
    error: null,
    backup: { mode: "off", pending: 0, lastUploadAt: null, error: null },
  },
  notices: [],
  notSent: [],
};
