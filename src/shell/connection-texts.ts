import type { Connection } from "../application/state/app-state";

export const CONNECTION_TEXTS: Readonly<Record<Connection, string>> = {
  online: "Online",
  connecting: "Connecting…",
  reconnecting: "Reconnecting…",
  offline: "Offline",
};
