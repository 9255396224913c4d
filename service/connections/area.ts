/** Who is connected with whom, and who may wish to be. */
import type { Area } from "../service";
import { friendshipRoutes, removeFriendships } from "./friendships";

export const connectionArea: Area = {
  routes: [friendshipRoutes],
  features: ["connections", "suggested-people"],
  forgetUser: removeFriendships,
};
