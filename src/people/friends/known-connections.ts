/** Who the user is connected with, kept up to date for badges and banners, and new requests told once. */

import { useSyncExternalStore } from "react";
import { updateSince } from "../../application/engine/connection/presences";
import { SharedLoad } from "../../application/engine/connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "../../application/engine/engine";
import { showRequestNotice } from "../../application/notifications/notices";
import { useEngine } from "../../application/state/engine-context";
import { hasServerFeature } from "../../application/state/server-features";
import { addPeople } from "../../application/state/state-changes";
import { type ConnectionList, type ConnectionRequest, fetchConnections } from "../connections";

const TOLD_KEY = "vantro.connectionRequests.toldUntil";

class KnownConnections {
  list: ConnectionList | null = null;
  private readonly listeners = new Set<() => void>();

  constructor(private readonly engine: Engine) {}

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** What can't be had now comes with the next change. */
  readonly loading = new SharedLoad(async () => {
    const began = performance.now();
    const next = await fetchConnections(this.engine).catch(() => null);
    if (!next || this.engine.live.aborted) return;
    const fresh = newIncomingRequests(this.list?.incoming ?? null, next.incoming, toldUntil());
    this.list = next;
    const people = [...next.connected, ...[...next.incoming, ...next.outgoing].map(({ user }) => user)];
    updateSince(this.engine, began, (state) => addPeople(state, people));
    for (const listener of [...this.listeners]) listener();
    if (fresh.length > 0) announce(this.engine, fresh, next.incoming);
  });
}

const connectionsOf = engineMemory((engine) => new KnownConnections(engine));

/** Null before the first answer. */
export function useKnownConnections(): ConnectionList | null {
  const known = connectionsOf(useEngine());
  return useSyncExternalStore(known.subscribe, () => known.list);
}

export function useIncomingRequestCount(): number {
  return useKnownConnections()?.incoming.length ?? 0;
}

export async function refreshConnections(engine: Engine): Promise<void> {
  await connectionsOf(engine).loading.again();
}

/** Without an earlier list, at the start of the app, those that no earlier start has told of. */
export function newIncomingRequests(
  previous: readonly ConnectionRequest[] | null,
  incoming: readonly ConnectionRequest[],
  told: number,
): ConnectionRequest[] {
  if (!previous) return incoming.filter(({ at }) => at > told);
  const known = new Set(previous.map(({ user }) => user.id));
  return incoming.filter(({ user }) => !known.has(user.id));
}

function toldUntil(): number {
  try {
    return Number(localStorage.getItem(TOLD_KEY)) || 0;
  } catch {
    return 0;
  }
}

function announce(
  engine: Engine,
  fresh: readonly ConnectionRequest[],
  incoming: readonly ConnectionRequest[],
): void {
  try {
    localStorage.setItem(TOLD_KEY, String(Math.max(toldUntil(), ...incoming.map(({ at }) => at))));
  } catch {
    // Then the next start tells of them again.
  }
  const [first] = fresh;
  const who = fresh.length === 1 && first ? first.user.displayName : `${fresh.length} people`;
  engine.notice("info", `${who} sent you a connection request. Accept it in DMs › Connection requests.`);
  showRequestNotice(who, engine.store.name);
}

function isOffered({ state }: Engine): boolean {
  return hasServerFeature(state.get(), "connections");
}

function reload(engine: Engine): void {
  if (isOffered(engine)) void refreshConnections(engine);
}

export const CONNECTIONS: EngineArea = {
  refreshed: (engine) => {
    if (!connectionsOf(engine).list) reload(engine);
  },
  frames: { hello: reload, "connections.updated": reload },
};
