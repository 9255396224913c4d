/** Embers: what people earn by taking part, and how they compare. */
import type { Area } from "../service";
import { achievementArtRoutes } from "./achievement-art";
import { removeAchievements } from "./achievements";
import { removeDay } from "./days";
import { creditInvitations, removeInvitations } from "./invitations";
import { leaderboardRoutes } from "./leaderboards";
import { pointRoutes } from "./points";
import { hearTalk } from "./talking";
import { noteStays, removeStays } from "./voice-time";
import { removeWallet } from "./wallets";

export const pointArea: Area = {
  routes: [pointRoutes, leaderboardRoutes, achievementArtRoutes],
  features: ["points"],
  forgetUser(service, userId) {
    removeInvitations(service, userId);
    removeStays(service, userId);
    removeAchievements(service, userId);
    removeDay(service, userId);
    removeWallet(service, userId);
  },
  hear: hearTalk,
  everySecond(service) {
    noteStays(service);
    creditInvitations(service);
  },
};
