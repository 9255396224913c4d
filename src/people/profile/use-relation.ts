/** What is between the user and somebody else, and the steps that change it. A step fails when the service refuses. */
import { useEngine } from "../../application/state/engine-context";
import {
  acceptConnection,
  type ConnectionState,
  connectionStateWith,
  removeConnection,
  requestConnection,
} from "../connections";
import { refreshConnections, useKnownConnections } from "../friends/known-connections";
import { blockUser, unblockUser } from "../privacy";
import { useBlocked } from "./use-shown-profile";

export interface Relation {
  /** Null until it is known, and where there are no connections. */
  connection: ConnectionState | null;
  isBlocked: boolean | null;
  connect(): Promise<void>;
  accept(): Promise<void>;
  disconnect(): Promise<void>;
  block(): Promise<void>;
  unblock(): Promise<void>;
}

export function useRelation(userId: string): Relation {
  const engine = useEngine();
  const list = useKnownConnections();
  const [isBlocked, setBlocked] = useBlocked(userId);
  return {
    connection: list && userId !== engine.device.userId ? connectionStateWith(list, userId) : null,
    isBlocked,
    async connect() {
      await requestConnection(engine, { userId });
      await refreshConnections(engine);
    },
    async accept() {
      await acceptConnection(engine, userId);
      await refreshConnections(engine);
    },
    async disconnect() {
      await removeConnection(engine, userId);
      await refreshConnections(engine);
    },
    async block() {
      await blockUser(engine, userId);
      setBlocked(true);
    },
    async unblock() {
      await unblockUser(engine, userId);
      setBlocked(false);
    },
  };
}
