/** Changes to the state that several parts of the engine make. Each answers the same record when nothing changes. */
import type { CallRecord } from "../../../contract/conversations/call-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { IdentityPin } from "../account/keys/identity-directory";
import { compareMessages, type LocalMessage } from "../messages/local-message";
import type { AppState, BotReply, FetchedUser, KnownUser, MessageWindow, Notice } from "./app-state";
import { byId } from "./by-id";
import { keepUnchanged } from "./unchanged";

const TYPING_MS = 6000;
const MOST_BOT_REPLIES = 20;
const MOST_NOTICES = 4;
const PRESENCES = ["online", "idle", "dnd", "offline"] as const;

/** The last copy of a message wins. Without `hasMore` the window keeps what it knew. */
export function setMessageWindow(
  state: AppState,
  conversationId: string,
  messages: readonly LocalMessage[],
  hasMore?: boolean,
): AppState {
  const window = state.messages[conversationId];
  const items = [...new Map(messages.map((message) => [message.id, message])).values()].sort(compareMessages);
  const next = { ...window, items, hasMore: hasMore ?? window?.hasMore ?? false };
  const isSame = window?.hasMore === next.hasMore && haveSameItems(window.items, items);
  return isSame ? state : { ...state, messages: { ...state.messages, [conversationId]: next } };
}

function haveSameItems(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((item, index) => item === other[index]);
}

/** Adds or replaces a message where its conversation is open. A detached window only replaces what it shows. */
export function showMessage(state: AppState, message: LocalMessage): AppState {
  const window = state.messages[message.conversationId];
  if (!window) return state;
  const shownAt = window.items.findLastIndex(({ id }) => id === message.id);
  if (window.detached && shownAt < 0) return state;
  const others = shownAt < 0 ? [...window.items] : window.items.toSpliced(shownAt, 1);
  // Most messages are the newest, so their place is looked for from the end.
  const place = others.findLastIndex((item) => compareMessages(item, message) < 0) + 1;
  if (shownAt === place && window.items[place] === message) return state;
  others.splice(place, 0, message);
  return {
    ...state,
    messages: { ...state.messages, [message.conversationId]: { ...window, items: others } },
  };
}

/** Replies stand in their threads, and aren't counted. */
export function keepNewest(window: MessageWindow, count: number): MessageWindow {
  let left = count;
  const first = window.items.findLastIndex(({ threadRootId }) => {
    if (threadRootId === null) left -= 1;
    return left === 0;
  });
  return first > 0 ? { ...window, items: window.items.slice(first), hasMore: true } : window;
}

/** For a revision that is kept by conversation. */
export function raised(revisions: ReadonlyMap<string, number>, id: string): ReadonlyMap<string, number> {
  return new Map(revisions).set(id, (revisions.get(id) ?? 0) + 1);
}

/** Whoever shows threads of the conversation, or counts their replies, looks again. */
export function withChangedThread(state: AppState, conversationId: string): AppState {
  const threadRevs = raised(state.threadRevs, conversationId);
  return { ...state, threadRev: state.threadRev + 1, threadRevs };
}

export function applyTyping(
  state: AppState,
  conversationId: string,
  userId: string,
  on: boolean,
  now: number,
): AppState {
  const next = new Map(state.typing[conversationId]);
  if (on) next.set(userId, now + TYPING_MS);
  else if (!next.delete(userId)) return state;
  return { ...state, typing: { ...state.typing, [conversationId]: next } };
}

interface ToldPresence {
  userId: string;
  online: boolean;
  /** One that this client doesn't know reads as what the flag says. */
  presence?: unknown;
}

/** Thousands of people are known, and their record is copied once for all. */
export function applyPresences(state: AppState, told: Iterable<ToldPresence>): AppState {
  const changed: KnownUser[] = [];
  for (const { userId, online, presence } of told) {
    const user = state.users[userId];
    const known = PRESENCES.find((name) => name === presence) ?? (online ? "online" : "offline");
    if (!user || (user.online === online && user.presence === known)) continue;
    changed.push({ ...user, online, presence: known });
  }
  if (changed.length === 0) return state;
  return { ...state, users: { ...state.users, ...byId(changed) } };
}

export function removeCommunity(state: AppState, orgId: string): AppState {
  const conversations = Object.entries(state.conversations);
  const others = conversations.filter(([, conversation]) => conversation.orgId !== orgId);
  const orgs = state.orgs.filter((org) => org.id !== orgId);
  if (orgs.length === state.orgs.length && others.length === conversations.length) return state;
  const communities = without(state.communities, orgId);
  let left: AppState = { ...state, orgs, communities, conversations: Object.fromEntries(others) };
  const channels = state.communities[orgId]?.channels ?? [];
  for (const place of [...Object.values(state.conversations), ...channels]) {
    if (place.orgId === orgId) left = forgetCallIn(left, place.id);
  }
  return left;
}

/** Nobody tells how a call goes on in a place that the user can't see any more. */
export function forgetCallIn(state: AppState, conversationId: string): AppState {
  return conversationId in state.calls ? { ...state, calls: without(state.calls, conversationId) } : state;
}

export function applyCallRecord(state: AppState, call: CallRecord): AppState {
  const { id, conversationId } = call;
  if (call.state !== "ENDED") return { ...state, calls: { ...state.calls, [conversationId]: call } };
  // Another may have begun since.
  const isLast = state.calls[conversationId]?.id === id;
  const calls = isLast ? without(state.calls, conversationId) : state.calls;
  return keepUnchanged(state, { ...state, ...silencedPlaces(state, id), calls });
}

/** Places tell of the call that went on when they were loaded. */
function silencedPlaces({ conversations, communities }: AppState, callId: string) {
  const silence = (place: Conversation) =>
    place.activeCall?.id === callId ? { ...place, activeCall: null } : place;
  return {
    conversations: mapValues(conversations, silence),
    communities: mapValues(communities, (list) => ({ ...list, channels: list.channels.map(silence) })),
  };
}

function mapValues<Value>(values: Readonly<Record<string, Value>>, change: (value: Value) => Value) {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, change(value)]));
}

export function addBotReply(state: AppState, reply: BotReply): AppState {
  const replies = state.botReplies[reply.conversationId] ?? [];
  if (replies.some(({ interactionId }) => interactionId === reply.interactionId)) return state;
  const next = [...replies, reply].slice(-MOST_BOT_REPLIES);
  return { ...state, botReplies: { ...state.botReplies, [reply.conversationId]: next } };
}

export function removeBotReply(state: AppState, conversationId: string, interactionId: string): AppState {
  const replies = state.botReplies[conversationId] ?? [];
  const next = replies.filter((reply) => reply.interactionId !== interactionId);
  if (next.length === replies.length) return state;
  return { ...state, botReplies: { ...state.botReplies, [conversationId]: next } };
}

/** Somebody whose key isn't the trusted one has an alert until it is, or until the user trusts the other. */
export function withIdentity(state: AppState, pin: IdentityPin): AppState {
  const others = state.identityAlerts.filter(({ userId }) => userId !== pin.userId);
  return { ...state, identityAlerts: pin.changedTo === null ? others : [...others, pin] };
}

/** One about unsent messages speaks for all of its conversation. */
export function addNotice(state: AppState, notice: Notice): AppState {
  const told = unsentIn(notice);
  const others = state.notices.filter((known) => told === null || unsentIn(known) !== told);
  return { ...state, notices: [...others, notice].slice(-MOST_NOTICES) };
}

/** What was told of the others has been seen to. */
export function withNotSent(state: AppState, ids: readonly string[]): AppState {
  const notSent = keepUnchanged(state.notSent, ids);
  if (notSent === state.notSent) return state;
  const notices = state.notices.filter((notice) => {
    const told = unsentIn(notice);
    return told === null || ids.includes(told);
  });
  return { ...state, notSent, notices };
}

function unsentIn({ unsent }: Notice): string | null {
  return unsent && !unsent.isChange ? unsent.conversationId : null;
}

export function removeNotice(state: AppState, id: number): AppState {
  const notices = state.notices.filter((notice) => notice.id !== id);
  return notices.length === state.notices.length ? state : { ...state, notices };
}

/** From then on their presence is followed. */
export function addPeople(state: AppState, people: readonly FetchedUser[]): AppState {
  const met = people.map((person) => [person.id, mergeUserRecord(person, state.users[person.id])]);
  const kept = keepUnchanged(state.users, { ...state.users, ...Object.fromEntries(met) });
  return kept === state.users ? state : { ...state, users: kept };
}

/**
 * Lists of people leave out some of what a profile tells; what was known of that stays. What the service sends as null
 * is cleared.
 */
export function mergeUserRecord(fetched: FetchedUser, known: KnownUser | undefined): KnownUser {
  return {
    id: fetched.id,
    username: fetched.username,
    displayName: fetched.displayName,
    avatarColor: fetched.avatarColor,
    statusText: fetched.statusText,
    statusEmoji: fetched.statusEmoji,
    notificationsPaused: fetched.notificationsPaused,
    bot: fetched.bot,
    photoRev: fetched.photoRev,
    online: fetched.online ?? known?.online ?? null,
    presence: fetched.presence ?? known?.presence ?? null,
    pronouns: told(fetched.pronouns, known?.pronouns),
    avatarMedia: told(fetched.avatarMedia, known?.avatarMedia),
    profileStyle: told(fetched.profileStyle, known?.profileStyle),
    tag: told(fetched.tag, known?.tag),
  };
}

function told<Value>(fetched: Value | null | undefined, known: Value | null | undefined): Value | null {
  return (fetched === undefined ? known : fetched) ?? null;
}

function without<Value>(map: Readonly<Record<string, Value>>, key: string): Record<string, Value> {
  const { [key]: _, ...others } = map;
  return others;
}
