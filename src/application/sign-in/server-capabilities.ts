/** Asks the service which ways in it offers, and asks again when the network is back after a failure. */
import { useEffect, useState } from "react";
import { ApiClient } from "../api/api";
import { ServerInfo } from "../records/server";

const LONGEST_WAIT_MS = 10_000;

interface ServerCapabilities {
  /** Null until the service has told. */
  server: ServerInfo | null;
  /** The last attempt failed. */
  unavailable: boolean;
  checking: boolean;
}

export function useServerCapabilities(base: string): ServerCapabilities {
  const [attempt, setAttempt] = useState(0);
  const [answer, setAnswer] = useState<{ attempt: number; server: ServerInfo | null } | null>(null);
  const unavailable = answer !== null && answer.server === null;

  useEffect(() => {
    const overtaken = new AbortController();
    const signal = AbortSignal.any([overtaken.signal, AbortSignal.timeout(LONGEST_WAIT_MS)]);
    const take = (server: ServerInfo | null) => {
      if (!overtaken.signal.aborted) setAnswer({ attempt, server });
    };
    new ApiClient(base).json("GET", "/v1/server-info", ServerInfo, { signal }).then(take, () => take(null));
    return () => overtaken.abort();
  }, [base, attempt]);

  useEffect(() => {
    if (!unavailable) return;
    const checkAgain = () => setAttempt((last) => last + 1);
    window.addEventListener("online", checkAgain);
    return () => window.removeEventListener("online", checkAgain);
  }, [unavailable]);

  return { server: answer?.server ?? null, unavailable, checking: answer?.attempt !== attempt };
}
