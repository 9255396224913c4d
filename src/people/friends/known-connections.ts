/** Who the user is connected with, kept up to date for badges and banners, and new requests told once. */
import * as v from "valibot";
import { refreshOwnUser } from "../../application/engine/connection/own-user";
import { updateSince } from "../../application/engine/connection/presences";
import type { Engine, EngineArea } from "../../application/engine/engine";
import { ownValue } from "../../application/engine/own-value";
import { readingPlace } from "../../application/engine/reading/reading-place";
import { otherDmMember } from "../../application/lists/conversation-names";
import { areNoticesPaused, showRequestNotice } from "../../application/notifications/notices";
import { useServerFeature } from "../../application/state/engine-context";
import { hasServerFeature } from "../../application/state/server-features";
import { type Served, serviceCache } from "../../application/state/service-cache";
import { addPeople } from "../../application/state/state-changes";
import { useServed } from "../../application/state/use-served";
import { type ConnectionList, type ConnectionRequest, fetchConnections } from "../connections";

/** When the newest request came that its account was told of. */
const toldUntil = ownValue("toldRequests", v.number(), 0);

/** There is only one list. */
const ALL = "";
const connections = serviceCache<ConnectionList>({ load: loadConnections, follows: "connectionsRev" });

async function loadConnections(engine: Engine): Promise<ConnectionList> {
  const began = performance.now();
  const list = await fetchConnections(engine);
  if (engine.live.aborted) return list;
  const { incoming, outgoing, connected } = list;
  const known = connections(engine).get(ALL).value;
  const fresh = newIncomingRequests(known?.incoming ?? null, incoming, toldUntil.get(engine));
  const people = [...connected, ...[...incoming, ...outgoing].map(({ user }) => user)];
  updateSince(engine, began, (state) => addPeople(state, people));
  if (fresh.length > 0) announce(engine, fresh, incoming);
  return list;
}

export function useConnections(): Served<ConnectionList> {
  return useServed(connections, useServerFeature("connections") ? ALL : null);
}

/** Null before the first answer. */
export function useKnownConnections(): ConnectionList | null {
  return useConnections().value;
}

export function useIncomingRequestCount(): number {
  return useKnownConnections()?.incoming.length ?? 0;
}

/** After a change. Never fails. */
export async function refreshConnections(engine: Engine): Promise<void> {
  await connections(engine).refresh(ALL);
}

/** Those that weren't there at the last look, and those that came while notices were paused or the app was closed. */
export function newIncomingRequests(
  previous: readonly ConnectionRequest[] | null,
  incoming: readonly ConnectionRequest[],
  told: number,
): ConnectionRequest[] {
  const known = new Set((previous ?? incoming).map(({ user }) => user.id));
  return incoming.filter(({ user, at }) => at > told || !known.has(user.id));
}

function announce(
  engine: Engine,
  fresh: readonly ConnectionRequest[],
  incoming: readonly ConnectionRequest[],
): void {
  // They wait among the pending ones, which are counted, and are told of after the pause.
  if (areNoticesPaused(engine)) return;
  toldUntil.set(engine, Math.max(toldUntil.get(engine), ...incoming.map(({ at }) => at)));
  const [first] = fresh;
  const who = fresh.length === 1 && first ? first.user.displayName : `${fresh.length} people`;
  if (fresh.length > 1 || !isTalkedWith(engine, first?.user.id)) {
    engine.notice("info", `${who} sent you a connection request. Accept it in Friends › Pending.`);
  }
  showRequestNotice(who, engine.store.name);
}

/** Over their open conversation, a banner tells it already and takes the answer. */
function isTalkedWith(engine: Engine, userId: string | undefined): boolean {
  const { conversationId } = readingPlace(engine);
  const open = conversationId ? engine.state.get().conversations[conversationId] : undefined;
  return open !== undefined && otherDmMember(open, engine.device.userId)?.id === userId;
}

/** New requests are told of wherever the user is. */
function keepCurrent(engine: Engine): void {
  if (hasServerFeature(engine.state.get(), "connections")) {
    connections(engine)
      .fetch(ALL)
      .catch(() => {});
  }
}

/** The change may have ended a pause. */
async function tellWaiting(engine: Engine): Promise<void> {
  const incoming = connections(engine).get(ALL).value?.incoming ?? [];
  if (newIncomingRequests(null, incoming, toldUntil.get(engine)).length === 0) return;
  await refreshOwnUser(engine);
  await refreshConnections(engine);
}

export const CONNECTIONS: EngineArea = {
  open: toldUntil.open,
  refreshed: keepCurrent,
  frames: {
    "connections.updated": keepCurrent,
    "user.updated": (engine, { userId }) => {
      if (userId === engine.device.userId) void tellWaiting(engine);
    },
  },
};
