/** What people are asked to do for Embers. The reward comes by itself once it is done. */
import { friendshipTable } from "../people/friendship-records";
import { type ProfileRecord, profileOf } from "../people/records";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { type DayRecord, dayRecord } from "./days";
import { enter, isEarning, isEntered } from "./wallets";

/**
 * What a quest may look at. `today` is read once and shared by the quests of one call, so they
 * judge the same state.
 */
interface Doer {
  service: Service;
  userId: string;
  today: DayRecord;
}

interface Quest {
  /** The app has words for each. */
  id: string;
  /**
   * In Embers, paid in full once progress reaches the goal. There is no part payment.
   */
  reward: number;
  goal: number;
  /**
   * May go beyond the goal; `describeQuests` cuts it off for display.
   */
  progress: (doer: Doer) => number;
}

/**
 * Also the order in which quests are listed: daily ones first.
 */
const KINDS = ["daily", "once"] as const;
type Kind = (typeof KINDS)[number];

/**
 * The ids are part of the reasons under which rewards are entered. With a new id, a one-time quest
 * would be open again for people who were already paid.
 */
const QUESTS: Readonly<Record<Kind, readonly Quest[]>> = {
  daily: [
    { id: "daily-reply", reward: 5, goal: 1, progress: ({ today }) => today.replies.length },
    { id: "daily-reactions", reward: 10, goal: 5, progress: ({ today }) => today.reactions.length },
    { id: "daily-chats", reward: 10, goal: 3, progress: ({ today }) => today.chats.length },
    { id: "daily-active", reward: 15, goal: 10, progress: ({ today }) => today.minutes },
  ],
  once: [
    ofProfile("avatar", 20, ({ photoRev, avatarMedia }) => photoRev ?? avatarMedia),
    ofProfile("bio", 20, ({ aboutMe }) => aboutMe),
    ofProfile("banner", 20, ({ profileBanner }) => profileBanner),
    ofProfile("pronouns", 10, ({ pronouns }) => pronouns),
    ofProfile("decoration", 20, ({ style }) => style.decoration),
    { id: "first-community", reward: 20, goal: 1, progress: countCommunities },
    { id: "community-explorer", reward: 40, goal: 3, progress: countCommunities },
    { id: "friend", reward: 30, goal: 1, progress: countFriends },
    { id: "close-circle", reward: 60, goal: 5, progress: countFriends },
    { id: "two-step", reward: 50, goal: 1, progress: countSecondSteps },
  ],
};

/**
 * Done as soon as `read` gives anything but null, so a reader has to answer null for what isn't
 * filled in. An avatar counts with either of its two fields.
 */
function ofProfile(id: string, reward: number, read: (profile: ProfileRecord) => unknown): Quest {
  const progress = ({ service, userId }: Doer) => (read(profileOf(service, userId)) === null ? 0 : 1);
  return { id, reward, goal: 1, progress };
}

function countCommunities({ service, userId }: Doer): number {
  return orgTables(service).orgsOf.count({ userId });
}

/**
 * Requests that nobody has accepted yet are in the same list and don't count.
 */
function countFriends({ service, userId }: Doer): number {
  const known = friendshipTable(service).friendshipsOf.list({ userId });
  return known.filter(({ state }) => state === "connected").length;
}

/**
 * Two-step sign-in counts once it has the time at which it was enabled, not when it was merely
 * begun.
 */
function countSecondSteps({ service, userId }: Doer): number {
  return service.accounts.listBy("userId", userId).filter(({ twoStep }) => twoStep?.enabledAt).length;
}

/**
 * The reason tells whether a reward was given before. A daily one ends with the day and so can be
 * earned again tomorrow, while "quest bio" stays the same for good.
 */
function reasonOf(kind: Kind, { id }: Quest, { today }: Doer): string {
  return kind === "daily" ? `quest ${id} ${today.day}` : `quest ${id}`;
}

/** Answers whether anything was earned. */
export function rewardQuests(service: Service, userId: string, kind: Kind): boolean {
  if (!isEarning(service, userId)) return false;
  const doer = { service, userId, today: dayRecord(service, userId) };
  // Skips what is already entered, then compares progress with the goal. Paid quests are thus not
  // measured again, and undoing what was asked takes nothing back.
  const done = QUESTS[kind].filter(
    (quest) => !isEntered(service, userId, reasonOf(kind, quest, doer)) && quest.progress(doer) >= quest.goal,
  );
  for (const quest of done) {
    const { id, reward: amount } = quest;
    enter(service, userId, reasonOf(kind, quest, doer), { kind: "quest", amount, detail: id });
  }
  return done.length > 0;
}

/**
 * Pays nothing itself. A quest that is done but not yet entered shows full progress and is still
 * "open", so callers that want it claimed run `rewardQuests` first.
 */
export function describeQuests(service: Service, userId: string) {
  const doer = { service, userId, today: dayRecord(service, userId) };
  const describe = (kind: Kind) =>
    QUESTS[kind].map((quest) => {
      const { id, reward, goal } = quest;
      const isClaimed = isEntered(service, userId, reasonOf(kind, quest, doer));
      // What was done once stays done, whatever has become of it.
      const progress = isClaimed ? goal : Math.min(goal, quest.progress(doer));
      return { id, kind, reward, progress, goal, state: isClaimed ? "claimed" : "open" };
    });
  return KINDS.flatMap(describe);
}
