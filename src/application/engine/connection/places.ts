/**
 * The user's communities and conversations as lists. The service doesn't say in which community something has changed:
 * what is on screen follows at once, and all the rest within a minute.
 */
import * as v from "valibot";
import { Org } from "../../../../contract/communities/community-records";
import { Conversation } from "../../../../contract/conversations/conversation-records";
import { record } from "../../../../contract/reading/record";
import type { ApiOwner } from "../../api/api";
import { listOrgChannels } from "../../api/conversation-api";
import { byId } from "../../state/by-id";
import { addPeople, removeCommunity } from "../../state/state-changes";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { updateSince } from "./presences";
import { communityChanges, conversationChanges } from "./record-changes";
import type { Loss } from "./server-frames";
import { SharedLoad, TOLD_TOGETHER_MS } from "./shared-load";
import { untilAnswered } from "./until-answered";

const OrgsAnswer = record({ orgs: v.array(Org) });
const ConversationsAnswer = record({ conversations: v.array(Conversation) });

/** The list of all conversations is long, and a lively community changes all the time. */
const ELSEWHERE_MS = 60_000;

const memory = engineMemory((engine) => ({
  communities: new SharedLoad(() => loadCommunities(engine), TOLD_TOGETHER_MS),
  /** How often the service has said that something has changed since the communities were last asked for. */
  told: 0,
  /** When it has, or the user has changed something. */
  changedAt: 0,
  conversations: new SharedLoad(() => untilAnswered(engine, () => loadConversations(engine))),
  conversationsAt: Number.NEGATIVE_INFINITY,
  /** The conversations will be asked for. */
  later: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export async function fetchCommunities({ api }: ApiOwner): Promise<readonly Org[]> {
  return (await api.json("GET", "/v1/orgs", OrgsAnswer)).orgs;
}

export async function fetchConversations({ api }: ApiOwner): Promise<readonly Conversation[]> {
  return (await api.json("GET", "/v1/conversations", ConversationsAnswer, { isLarge: true })).conversations;
}

/** After the user's own change in some community. Never fails: what can't be loaded stays as it was. */
export async function refreshCommunities(engine: Engine): Promise<void> {
  memory(engine).changedAt = performance.now();
  await memory(engine)
    .communities.again()
    .catch(() => {});
}

/** The service has said that something has changed. */
export function communitiesTold(engine: Engine): void {
  memory(engine).changedAt = performance.now();
  memory(engine)
    .communities.told()
    .catch(() => {});
}

async function loadCommunities(engine: Engine): Promise<void> {
  const { state, live } = engine;
  const { told, changedAt } = memory(engine);
  memory(engine).told = 0;
  const began = performance.now();
  const list = await untilAnswered(engine, () => fetchCommunities(engine));
  if (live.aborted) return;
  const before = state.get().orgs;
  const orgs = communityChanges(engine).newestOfAll(before, list, began);
  for (const { id } of without(before, orgs)) loseCommunity(engine, id, null);
  state.update((current) => ({
    ...current,
    orgs: keepUnchanged(current.orgs, orgs),
    communitiesRev: Math.max(current.communitiesRev, changedAt),
  }));
  if (without(orgs, before).length > 0) await refreshConversations(engine);
  else if (told !== 1 || !isAboutMembers(before, orgs)) refreshConversationsLater(engine);
}

function without(orgs: readonly Org[], others: readonly Org[]): readonly Org[] {
  return orgs.filter(({ id }) => !others.some((other) => other.id === id));
}

/** Whoever comes or goes changes nobody else's channels, and in large communities somebody always does. */
function isAboutMembers(before: readonly Org[], after: readonly Org[]): boolean {
  const countless = (orgs: readonly Org[]) => orgs.map(({ memberCount: _, ...others }) => others);
  const known = countless(before);
  return keepUnchanged(before, after) !== before && keepUnchanged(known, countless(after)) === known;
}

/** The user has just come into it. */
export function showCommunity(engine: Engine, org: Org): void {
  communityChanges(engine).note(org.id);
  engine.state.update((state) => ({
    ...state,
    orgs: [...state.orgs.filter(({ id }) => id !== org.id), org],
  }));
}

/** The areas hear of it in one step with the end of its channels. */
function loseCommunity(engine: Engine, orgId: string, reason: Loss | null): void {
  const community = engine.state.get().orgs.find(({ id }) => id === orgId);
  if (community) for (const area of engine.areas) area.lost?.(engine, community, reason);
  forgetCommunity(engine, orgId);
}

/** The user isn't in it any more. */
export function forgetCommunity(engine: Engine, orgId: string): void {
  communityChanges(engine).note(orgId);
  const conversations = Object.values(engine.state.get().conversations);
  for (const conversation of conversations) {
    if (conversation.orgId === orgId) conversationChanges(engine).note(conversation.id);
  }
  engine.state.update((state) => removeCommunity(state, orgId));
}

/** With what the user may do in each. Never fails: what can't be loaded stays as it was. */
export async function refreshConversations(engine: Engine): Promise<void> {
  noteConversationsAsked(engine);
  await memory(engine)
    .conversations.again()
    .catch(() => {});
}

export function noteConversationsAsked(engine: Engine): void {
  const own = memory(engine);
  clearTimeout(own.later);
  own.later = undefined;
  own.conversationsAt = Date.now();
}

export function refreshConversationsLater(engine: Engine): void {
  const own = memory(engine);
  // Not everybody who has heard of a change asks at the same moment.
  const soon = Date.now() + Math.random() * ELSEWHERE_MS;
  const wait = Math.max(soon, own.conversationsAt + ELSEWHERE_MS) - Date.now();
  own.later ??= setTimeout(() => void refreshConversations(engine), wait);
}

/** For whoever offers all places that there are. */
export async function catchUpOnConversations(engine: Engine): Promise<void> {
  if (memory(engine).later !== undefined) await refreshConversations(engine);
}

async function loadConversations(engine: Engine): Promise<void> {
  const { live } = engine;
  const began = performance.now();
  const conversations = await fetchConversations(engine);
  // One that the user only looks into isn't among them.
  if (live.aborted || conversationChanges(engine).isOvertaken(began)) return;
  showConversations(engine, conversations, began, ({ joined }) => joined);
}

/** The channels of a community, also those that the user could join. */
export async function loadChannels(engine: Engine, orgId: string): Promise<readonly Conversation[]> {
  const { live } = engine;
  const began = performance.now();
  const channels = await listOrgChannels(engine, orgId, true);
  if (!live.aborted) showConversations(engine, channels, began, (channel) => channel.orgId === orgId);
  return channels;
}

/** `isListed` tells which conversations have gone when the list lacks them. */
function showConversations(
  engine: Engine,
  list: readonly Conversation[],
  began: number,
  isListed: (conversation: Conversation) => boolean,
): void {
  const before = engine.state.get().conversations;
  const own = list.filter(({ id, joined }) => joined || Object.hasOwn(before, id));
  updateSince(engine, began, (state) => {
    const known = Object.values(state.conversations);
    const newest = conversationChanges(engine).newest(known.filter(isListed), own, began);
    const others = known.filter((conversation) => !isListed(conversation));
    const people = own.flatMap(({ members }) => members ?? []);
    return {
      ...addPeople(state, people),
      conversations: keepUnchanged(state.conversations, byId([...others, ...newest])),
    };
  });
  const entered = Object.values(engine.state.get().conversations).filter(
    ({ id }) => !Object.hasOwn(before, id),
  );
  if (entered.length > 0) tellEntered(engine, entered);
}

/** The user is in conversations that this device didn't know. */
export function tellEntered(engine: Engine, entered: readonly Conversation[]): void {
  // An older list that is still on its way doesn't know them.
  for (const { id } of entered) conversationChanges(engine).note(id);
  for (const area of engine.areas) area.entered?.(engine, entered);
}

export const PLACES: EngineArea = {
  goLive(engine) {
    engine.live.addEventListener("abort", () => clearTimeout(memory(engine).later));
  },
  frames: {
    "org.updated": (engine) => {
      memory(engine).told += 1;
      communitiesTold(engine);
    },
    "org.deleted": (engine, { orgId, reason }) => loseCommunity(engine, orgId, reason),
  },
};
