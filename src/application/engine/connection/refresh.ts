/** Brings everything about the account in step with the service: at the start, and whenever the line comes back. */
import type { Org } from "../../../../contract/communities/community-records";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { ServerInfo } from "../../../../contract/server-info";
import { ApiError } from "../../api/api";
import { fetchServerInfo } from "../../api/server-api";
import { errorMessageOr } from "../../readable-error";
import type { AppState } from "../../state/app-state";
import { byId } from "../../state/by-id";
import { hasServerFeature } from "../../state/server-features";
import { addPeople } from "../../state/state-changes";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { announcedCalls } from "./announced-calls";
import { fetchOwnRecord } from "./own-user";
import { fetchCommunities, fetchConversations, noteConversationsAsked } from "./places";
import { updateSince } from "./presences";
import { communityChanges, conversationChanges } from "./record-changes";
import { SharedLoad } from "./shared-load";
import { untilAnswered } from "./until-answered";

const memory = engineMemory((engine) => ({
  refreshing: new SharedLoad(() => refreshMetadata(engine)),
  /** The time of being live for which the service was told that the user is there. */
  checkedIn: null as AbortSignal | null,
  /** Ends the wait for the service's greeting. */
  greet: null as (() => void) | null,
}));

/** Where there is no way for the socket, the page asks all the same. */
const LONGEST_GREETING_MS = 1000;

/** Never fails: what can't be loaded stays as it was. */
export function refreshAll(engine: Engine): Promise<void> {
  return memory(engine).refreshing.join();
}

async function refreshMetadata(engine: Engine): Promise<void> {
  const { live } = engine;
  await greeting(engine);
  if (live.aborted) return;
  let isTold = false;
  const fetch = () =>
    fetchMetadata(engine).catch((error) => {
      // An ended session has a screen of its own, and being offline is shown by the connection.
      isTold ||= live.aborted || (error instanceof ApiError && (error.isUnreachable || error.status === 401));
      if (!isTold) engine.notice("error", errorMessageOr(error, "Couldn't load your conversations."));
      isTold = true;
      throw error;
    });
  const metadata = await untilAnswered(engine, fetch).catch(() => null);
  if (!metadata || live.aborted) return;
  showMetadata(engine, metadata);
  for (const area of engine.areas) area.refreshed?.(engine);
  checkIn(engine);
}

/** The service tells of changes from its greeting on: an answer from before it may lack one for good. */
function greeting(engine: Engine): Promise<void> | undefined {
  if (engine.state.get().connection !== "connecting") return;
  const own = memory(engine);
  return new Promise((resolve) => {
    own.greet = () => {
      clearTimeout(timer);
      own.greet = null;
      resolve();
    };
    const timer = setTimeout(own.greet, LONGEST_GREETING_MS);
  });
}

/** Once each time that the account goes live: the service counts the days on which the user was there. */
function checkIn(engine: Engine): void {
  const { state, api, live } = engine;
  if (memory(engine).checkedIn === live || !hasServerFeature(state.get(), "points")) return;
  memory(engine).checkedIn = live;
  // The next start tells it again.
  void api.call("POST", "/v2/points/checkin").catch(() => {});
}

interface Metadata {
  /** When it was asked for. */
  began: number;
  server: ServerInfo;
  orgs: readonly Org[];
  conversations: readonly Conversation[];
}

async function fetchMetadata(engine: Engine): Promise<Metadata> {
  noteConversationsAsked(engine);
  const began = performance.now();
  const [server, orgs, conversations] = await Promise.all([
    fetchServerInfo(engine.api),
    fetchCommunities(engine),
    fetchConversations(engine),
    fetchOwnRecord(engine),
  ]);
  return { began, server, orgs, conversations };
}

function showMetadata(engine: Engine, metadata: Metadata): void {
  const { began } = metadata;
  updateSince(engine, began, (state) => {
    const known = Object.values(state.conversations);
    const conversations = conversationChanges(engine).newestOfAll(known, metadata.conversations, began);
    const orgs = communityChanges(engine).newestOfAll(state.orgs, metadata.orgs, began);
    return applyMetadata(state, { ...metadata, orgs, conversations });
  });
}

export function applyMetadata(state: AppState, { began, server, orgs, conversations }: Metadata): AppState {
  const people = conversations.flatMap(({ members }) => members ?? []);
  // Nobody has told what changed while the line was down.
  const later = (revision: number) => Math.max(revision, began);
  const lists = Object.entries(state.communities).filter(([orgId]) => orgs.some(({ id }) => id === orgId));
  return {
    ...addPeople(state, people),
    server: keepUnchanged(state.server, server),
    synced: true,
    calls: keepUnchanged(state.calls, announcedCalls(conversations, state.calls)),
    orgs: keepUnchanged(state.orgs, orgs),
    conversations: keepUnchanged(state.conversations, byId(conversations)),
    communities: keepUnchanged(state.communities, Object.fromEntries(lists)),
    communitiesRev: later(state.communitiesRev),
    connectionsRev: later(state.connectionsRev),
    moderationRev: later(state.moderationRev),
    meetingsRev: later(state.meetingsRev),
    profilesRev: later(state.profilesRev),
    accountRev: later(state.accountRev),
  };
}

/** The queue's items behind it must not wait for the refresh. */
function heedHello(engine: Engine): void {
  const { greet, refreshing } = memory(engine);
  if (greet) greet();
  else void refreshing.again();
}

export const REFRESHING: EngineArea = { frames: { hello: heedHello } };
