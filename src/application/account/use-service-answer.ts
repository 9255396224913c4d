/** What a signed-out screen asks the service about its choices: once, and again when the network is back. */
import { useEffect, useState } from "react";
import type { ApiClient } from "../api/api";

const LONGEST_WAIT_MS = 10_000;

interface ServiceAnswer<Answer> {
  /** The last one; null until there is any. */
  answer: Answer | null;
  loading: boolean;
  /** The last attempt failed. */
  failed: boolean;
  reload: () => void;
}

/** `ask` must stay the same function. After a failure it is asked again by itself, unless `retries` is false. */
export function useServiceAnswer<Answer>(
  api: ApiClient,
  ask: (api: ApiClient, signal: AbortSignal) => Promise<Answer>,
  retries = true,
): ServiceAnswer<Answer> {
  const [attempt, setAttempt] = useState(0);
  const [last, setLast] = useState<{ attempt: number; answer: Answer | null; failed: boolean } | null>(null);
  const failed = last?.failed ?? false;
  const loading = last?.attempt !== attempt;

  useEffect(() => {
    const overtaken = new AbortController();
    const signal = AbortSignal.any([overtaken.signal, AbortSignal.timeout(LONGEST_WAIT_MS)]);
    const take = (answer: Answer | null) => {
      if (overtaken.signal.aborted) return;
      setLast((before) => ({
        attempt,
        answer: answer ?? before?.answer ?? null,
        failed: answer === null,
      }));
    };
    ask(api, signal).then(take, () => take(null));
    return () => overtaken.abort();
  }, [api, ask, attempt]);

  useEffect(() => {
    if (!failed || !retries) return;
    const askAgain = () => setAttempt((before) => before + 1);
    window.addEventListener("online", askAgain);
    return () => window.removeEventListener("online", askAgain);
  }, [failed, retries]);

  return {
    answer: last?.answer ?? null,
    loading,
    failed,
    reload: () => setAttempt((before) => before + 1),
  };
}
