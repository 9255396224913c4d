/** Embers: what people earn by taking part, and how they compare. */
import type { Area } from "../service";
import { achievementArtRoutes } from "./achievement-art";
import { earnedBadges, removeAchievements } from "./achievements";
import { removeDay } from "./days";
import { creditInvitations, removeInvitations, removeInvitationsIn } from "./invitations";
import { leaderboardRoutes } from "./leaderboards";
import { pointRoutes } from "./points";
import { hearTalk } from "./talking";
import { noteStays, removeStays, removeStaysIn } from "./voice-time";
import { removeWallet, walletOf } from "./wallets";

export const pointArea: Area = {
  routes: [pointRoutes, leaderboardRoutes, achievementArtRoutes],
  features: ["points"],
  honour: (service, userId) => ({
    level: walletOf(service, userId).level,
    badges: earnedBadges(service, userId),
  }),
  forgetUser(service, userId) {
    removeInvitations(service, userId);
    removeStays(service, userId);
    removeAchievements(service, userId);
    removeDay(service, userId);
    removeWallet(service, userId);
  },
  forgetConversation: removeStaysIn,
  forgetOrg: removeInvitationsIn,
  hear: hearTalk,
  everySecond(service) {
    noteStays(service);
    creditInvitations(service);
  },
};
