/** What people have, and what they do with it. */
import { DAY_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import { dayOf } from "../calendar-day";
import { ApiFailure } from "../failure";
import { announcePerson } from "../people/announce";
import type { Routes } from "../router";
import type { Service } from "../service";
import { awardAchievements, describeAchievements } from "./achievements";
import { describeInvitations } from "./invitations";
import { describeQuests, rewardQuests } from "./quests";
import { describeTalk } from "./talking";
import { streakOf, visit } from "./visits";
import { changeWallet, enter, isEarning, walletOf, walletTables } from "./wallets";

/** Enough for everything that somebody can earn in two days. */
const MOST_ENTRIES = 100;

export function pointRoutes(service: Service): Routes {
  return {
    "GET /v2/points": (call) => {
      const { user } = signedInUser(service, call);
      // Describing also hands out rewards, so even this read writes to the store and has to be
      // done as one step.
      return service.store.together(() => describe(service, user.id));
    },

    "POST /v2/points/checkin": (call) => {
      const { user } = signedInUser(service, call);
      return service.store.together(() => {
        // The visit has to come first, so that the points described after it include what it
        // brought.
        return { counted: visit(service, user.id), points: describe(service, user.id) };
      });
    },

    "POST /v2/points/level-up": (call) => {
      const { user } = signedInUser(service, call);
      const { level, balance } = walletOf(service, user.id);
      const cost = costAfter(level);
      // A balance equal to the cost is enough and leaves 0.
      if (balance < cost) {
        const message = `The next level costs ${cost} Embers and you have ${balance}.`;
        throw new ApiFailure(409, "not_enough_points", message, { cost, balance });
      }
      const reached = level + 1;
      // The payment and the new level belong together: one without the other would give a level
      // for nothing or take Embers for none. The wallet comes from the last change and so has the
      // lowered balance.
      const wallet = service.store.together(() => {
        enter(service, user.id, `level ${reached}`, {
          kind: "level",
          amount: -cost,
          detail: String(reached),
        });
        return changeWallet(service, user.id, { level: reached });
      });
      announcePerson(service, user.id);
      return { level: reached, balance: wallet.balance, nextLevelCost: costAfter(reached) };
    },
  };
}

/**
 * The cost of leaving the given level: 150 at level 1, 200 at level 2, 250 at level 3.
 */
function costAfter(level: number): number {
  return 100 + 50 * level;
}

/** What somebody has done outside of conversations is noticed when they look. */
function describe(service: Service, userId: string) {
  // Rewards come before the wallet and the history are read, or the answer would lack what was
  // just earned. Daily quests aren't paid here but when talk is heard.
  rewardQuests(service, userId, "once");
  awardAchievements(service, userId);
  const wallet = walletOf(service, userId);
  const { balance, earned, level } = wallet;
  const now = service.now();
  const today = dayOf(now);
  const history = walletTables(service).entriesOf.list({ userId }, { descending: true, limit: MOST_ENTRIES });
  // Payments for levels are negative and left out, so buying a level doesn't lower what was earned
  // today. The sum sees no more than the `MOST_ENTRIES` newest entries.
  const ofToday = history.filter(({ at, amount }) => dayOf(at) === today && amount > 0);
  return {
    balance,
    earnedToday: ofToday.reduce((sum, { amount }) => sum + amount, 0),
    earnedTotal: earned,
    level,
    nextLevelCost: costAfter(level),
    streak: streakOf(wallet, now),
    ...describeTalk(service, userId),
    earning: isEarning(service, userId),
    day: new Date(now).toISOString().slice(0, 10),
    resetsAt: (today + 1) * DAY_MS,
    quests: describeQuests(service, userId),
    invites: describeInvitations(service, userId),
    history: history.map(({ kind, amount, detail, at }) => ({ kind, amount, detail, at })),
    achievements: describeAchievements(service, userId),
  };
}
