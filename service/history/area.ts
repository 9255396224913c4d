/** Each user's sealed message history. */
import type { Area } from "../service";
import { historyRoutes } from "./history";
import { forgetHistory, forgetSealedHistory } from "./history-records";

/**
 * `forgetUser` in forget-user.ts calls the same `forgetHistory`, with the service and the user's
 * id.
 */
export const historyArea: Area = {
  routes: [historyRoutes],
  forgetUser: forgetHistory,
  beginAfresh: forgetSealedHistory,
};
