import { useEffect, useState } from "react";
import type { Connection } from "../application/state/app-state";
import { useAppState } from "../application/state/engine-context";

type Lost = Exclude<Connection, "online">;

export const LOST_CONNECTION_TEXTS: Readonly<Record<Lost, string>> = {
  connecting: "Connecting…",
  reconnecting: "Reconnecting…",
  offline: "Offline",
};

const TOLD_AFTER = 1500;

/** Null also while the service is out of reach only for a blink, as it is at every start. */
export function useLostConnection(): Lost | null {
  const connection = useAppState((state) => state.connection);
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (connection === "online") {
      setHasLasted(false);
      return;
    }
    const timer = setTimeout(() => setHasLasted(true), TOLD_AFTER);
    return () => clearTimeout(timer);
  }, [connection]);
  return connection === "online" || !hasLasted ? null : connection;
}
