/** Badges for what people have reached. Whoever has one keeps it, and their profile shows it. */
import { announcePerson } from "../people/announce";
import type { BadgeTier } from "../people/badge-drawing";
import type { Service } from "../service";
import { type WalletRecord, walletOf } from "./wallets";

export interface Achievement {
  /** Also its picture's. */
  id: string;
  name: string;
  description: string;
  category: "visits" | "talk" | "levels" | "invites";
  icon: "flame" | "speech" | "crown" | "door";
  tier: BadgeTier;
  goal: number;
}

type AchievementStep = readonly [
  id: string,
  name: string,
  description: string,
  Achievement["tier"],
  goal: number,
];

interface Path {
  category: Achievement["category"];
  icon: Achievement["icon"];
  progress: (wallet: WalletRecord) => number;
  steps: readonly AchievementStep[];
}

const PATHS: readonly Path[] = [
  {
    category: "visits",
    icon: "flame",
    progress: ({ longestStreak }) => longestStreak,
    steps: [
      ["kindling", "Kindling", "Came by on 3 days in a row.", "bronze", 3],
      ["steady-flame", "Steady flame", "Came by on 30 days in a row.", "silver", 30],
      ["hundred-nights", "A hundred nights", "Came by on 100 days in a row.", "gold", 100],
      ["eternal-flame", "Eternal flame", "Came by on 365 days in a row.", "mythic", 365],
    ],
  },
  {
    category: "talk",
    icon: "speech",
    progress: ({ talkedMinutes }) => talkedMinutes,
    steps: [
      ["first-words", "First words", "Wrote to people in 10 different minutes.", "bronze", 10],
      ["good-company", "Good company", "Wrote to people in 500 different minutes.", "silver", 500],
      ["storyteller", "Storyteller", "Wrote to people in 5,000 different minutes.", "gold", 5000],
    ],
  },
  {
    category: "invites",
    icon: "door",
    progress: ({ invited }) => invited,
    steps: [
      ["open-door", "Open door", "Somebody you invited has stayed.", "bronze", 1],
      ["full-house", "Full house", "10 people you invited have stayed.", "silver", 10],
      ["whole-village", "A whole village", "50 people you invited have stayed.", "gold", 50],
    ],
  },
  {
    category: "levels",
    icon: "crown",
    progress: ({ level }) => level,
    steps: [
      ["second-chapter", "Second chapter", "Reached level 2.", "bronze", 2],
      ["tenth-chapter", "Tenth chapter", "Reached level 10.", "silver", 10],
      ["fiftieth-chapter", "Fiftieth chapter", "Reached level 50.", "mythic", 50],
    ],
  },
];

const ALL = PATHS.flatMap(({ category, icon, progress, steps }) =>
  steps.map(([id, name, description, tier, goal]) => {
    return { achievement: { id, name, description, category, icon, tier, goal }, progress };
  }),
);

export const ACHIEVEMENTS: readonly Achievement[] = ALL.map(({ achievement }) => achievement);

interface EarnedRecord {
  /** The user's and the achievement's. */
  id: string;
  userId: string;
  achievementId: string;
  earnedAt: number;
}

function earnedTable({ store }: Pick<Service, "store">) {
  const earned = store.largeTable<EarnedRecord>("achievements");
  return { earned, earnedBy: earned.index("userId", "earnedAt") };
}

export function awardAchievements(service: Service, userId: string): void {
  const { earned, earnedBy } = earnedTable(service);
  const wallet = walletOf(service, userId);
  const known = new Set(earnedBy.list({ userId }).map(({ achievementId }) => achievementId));
  const reached = ALL.filter(({ achievement: { id, goal }, progress }) => {
    return !known.has(id) && progress(wallet) >= goal;
  });
  if (reached.length === 0) return;
  for (const { achievement } of reached) {
    const { id: achievementId } = achievement;
    earned.put({ id: `${userId} ${achievementId}`, userId, achievementId, earnedAt: service.now() });
  }
  announcePerson(service, userId);
}

export function describeAchievements(service: Service, userId: string) {
  const { earned } = earnedTable(service);
  const wallet = walletOf(service, userId);
  return ALL.map(({ achievement, progress }) => {
    const earnedAt = earned.get(`${userId} ${achievement.id}`)?.earnedAt ?? null;
    return { ...achievement, progress: Math.min(achievement.goal, progress(wallet)), earnedAt };
  });
}

/** As profiles show them. */
export function earnedBadges(service: Service, userId: string) {
  return earnedTable(service)
    .earnedBy.list({ userId }, { descending: true })
    .flatMap(({ achievementId, earnedAt: since }) => {
      const achievement = ACHIEVEMENTS.find(({ id }) => id === achievementId);
      if (!achievement) return [];
      const { id, name, description } = achievement;
      return [{ id, name, description, since }];
    });
}

/** For an account that ends. */
export function removeAchievements(service: Service, userId: string): void {
  earnedTable(service).earnedBy.removeAll({ userId });
}
