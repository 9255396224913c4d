/** People who have a channel elsewhere: proving that it is theirs, and the programme for what they make there. */
import type { Area } from "../service";
import { channelRoutes } from "./channels";
import { creatorBadgeRoutes, creatorBadges } from "./creator-badge";
import { removeCreator } from "./creator-records";
import { programmeRoutes } from "./programme";
import { reviewRoutes } from "./review";
import { verificationRoutes } from "./verification";

export const creatorArea: Area = {
  routes: [verificationRoutes, programmeRoutes, reviewRoutes, channelRoutes, creatorBadgeRoutes],
  features: ["creator-verification", "creator-program"],
  honour: (service, userId) => ({ badges: creatorBadges(service, userId) }),
  forgetUser: removeCreator,
};
