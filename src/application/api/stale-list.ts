/** Changes to lists that the service takes as a whole. */
import { ApiError } from "./api";

/** Somebody else was faster: the change is made once more, from what they have left. It has to look at that first. */
export async function onceMoreIfStale<Answer>(change: () => Promise<Answer>): Promise<Answer> {
  try {
    return await change();
  } catch (error) {
    if (error instanceof ApiError && error.code === "stale_list") return change();
    throw error;
  }
}
