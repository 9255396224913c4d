import { ApiError } from "../../api/api";
import type { Engine } from "../engine";

const FIRST_WAIT = 2000;
const LONGEST_WAIT = 60_000;

/**
 * Nobody tells of a change twice, so what the service couldn't answer is asked again. While the line is down that has no
 * point: everything is loaded anew when it comes back.
 */
export async function untilAnswered<Answer>(
  { state, live }: Engine,
  ask: () => Promise<Answer>,
): Promise<Answer> {
  for (let wait = FIRST_WAIT; ; wait = Math.min(2 * wait, LONGEST_WAIT)) {
    try {
      return await ask();
    } catch (error) {
      const isPassing = error instanceof ApiError && error.isTransient;
      if (!isPassing || live.aborted || state.get().connection !== "online") throw error;
      await new Promise((resolve) => setTimeout(resolve, error.retryAfterMs ?? wait));
    }
  }
}
