import { ApiError } from "../../api/api";
import type { Engine } from "../engine";

const FIRST_WAIT = 2000;
const LONGEST_WAIT = 60_000;

/**
 * Nobody tells of a change twice, so what the service couldn't answer is asked again. While the line is down that has no
 * point: everything is loaded anew when it comes back.
 */
export async function untilAnswered<Answer>(engine: Engine, ask: () => Promise<Answer>): Promise<Answer> {
  for (let wait = FIRST_WAIT; ; wait = Math.min(2 * wait, LONGEST_WAIT)) {
    try {
      return await ask();
    } catch (error) {
      const isPassing = error instanceof ApiError && error.isTransient;
      if (!isPassing || !(await staysOnline(engine, error.retryAfterMs ?? wait))) throw error;
    }
  }
}

/** False as soon as the line goes down or the account stops: whoever loads next waits for this load to end. */
export function staysOnline({ state, live }: Engine, milliseconds: number): Promise<boolean> {
  const isOnline = () => !live.aborted && state.get().connection === "online";
  return new Promise((resolve) => {
    const look = () => {
      if (!isOnline()) end();
    };
    const end = () => {
      clearTimeout(timer);
      unsubscribe();
      live.removeEventListener("abort", end);
      resolve(isOnline());
    };
    const timer = setTimeout(end, milliseconds);
    const unsubscribe = state.subscribe(look);
    live.addEventListener("abort", end);
    look();
  });
}
