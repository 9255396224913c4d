/** What is between the user and somebody else, and the steps that change it. A step fails when the service refuses. */
import { useEngine } from "../../application/state/engine-context";
import { acceptConnection, type ConnectionState, removeConnection, requestConnection } from "../connections";
import { blockUser, unblockUser } from "../privacy";
import { useBlocked, useConnection } from "./use-shown-profile";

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
  const [connection, setConnection] = useConnection(userId);
  const [isBlocked, setBlocked] = useBlocked(userId);
  return {
    connection,
    isBlocked,
    async connect() {
      const answer = await requestConnection(engine, { userId });
      setConnection(answer === "accepted" ? "connected" : "sent");
    },
    async accept() {
      await acceptConnection(engine, userId);
      setConnection("connected");
    },
    async disconnect() {
      await removeConnection(engine, userId);
      setConnection("none");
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
