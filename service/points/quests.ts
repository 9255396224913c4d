/** What people are asked to do for Embers. The reward comes by itself as soon as it is done. */
import { friendshipTable } from "../people/friendship-records";
import { type ProfileRecord, profileOf } from "../people/records";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { type DayRecord, dayRecord } from "./days";
import { enter, isEarning, isEntered } from "./wallets";

interface Quest<Doing> {
  /** The client has words for each. */
  id: string;
  reward: number;
  goal: number;
  progress: (doing: Doing) => number;
}

const DAILY: readonly Quest<DayRecord>[] = [
  { id: "daily-reply", reward: 5, goal: 1, progress: ({ replies }) => replies.length },
  { id: "daily-reactions", reward: 10, goal: 5, progress: ({ reactions }) => reactions.length },
  { id: "daily-chats", reward: 10, goal: 3, progress: ({ chats }) => chats.length },
  { id: "daily-active", reward: 15, goal: 10, progress: ({ minutes }) => minutes },
];

interface Doer {
  service: Service;
  userId: string;
  profile: ProfileRecord;
}

const ONCE: readonly Quest<Doer>[] = [
  has("avatar", 20, ({ profile }) => profile.photoRev !== null || profile.avatarMedia !== null),
  has("bio", 20, ({ profile }) => profile.aboutMe !== null),
  has("banner", 20, ({ profile }) => profile.profileBanner !== null),
  has("pronouns", 10, ({ profile }) => profile.pronouns !== null),
  has("decoration", 20, ({ profile }) => profile.style.decoration !== null),
  { id: "first-community", reward: 20, goal: 1, progress: countCommunities },
  { id: "community-explorer", reward: 40, goal: 3, progress: countCommunities },
  { id: "friend", reward: 30, goal: 1, progress: countFriends },
  { id: "close-circle", reward: 60, goal: 5, progress: countFriends },
  has("two-step", 50, ({ service, userId }) =>
    service.accounts.listBy("userId", userId).some(({ twoStep }) => Boolean(twoStep?.enabledAt)),
  ),
];

function has(id: string, reward: number, isDone: (doer: Doer) => boolean): Quest<Doer> {
  return { id, reward, goal: 1, progress: (doer) => Number(isDone(doer)) };
}

function countCommunities({ service, userId }: Doer): number {
  return orgTables(service).orgsOf.count({ userId });
}

function countFriends({ service, userId }: Doer): number {
  return friendshipTable(service)
    .friendshipsOf.list({ userId })
    .filter(({ state }) => state === "connected").length;
}

const reasonToday = ({ day }: DayRecord) => ` ${day}`;

/** Answers whether something was earned. */
export function rewardDaily(service: Service, today: DayRecord): boolean {
  return reward(service, today.id, DAILY, today, reasonToday(today));
}

export function rewardOnce(service: Service, userId: string): boolean {
  if (!isEarning(service, userId)) return false;
  const open = ONCE.filter(({ id }) => !isEntered(service, userId, `quest ${id}`));
  return reward(service, userId, open, doerOf(service, userId), "");
}

function reward<Doing>(
  service: Service,
  userId: string,
  quests: readonly Quest<Doing>[],
  doing: Doing,
  when: string,
): boolean {
  const done = quests.filter(({ goal, progress }) => progress(doing) >= goal);
  const paid = done.filter((quest) =>
    enter(service, userId, `quest ${quest.id}${when}`, {
      kind: "quest",
      amount: quest.reward,
      detail: quest.id,
    }),
  );
  return paid.length > 0;
}

function doerOf(service: Service, userId: string): Doer {
  return { service, userId, profile: profileOf(service, userId) };
}

export function describeQuests(service: Service, userId: string) {
  const today = dayRecord(service, userId);
  return [
    ...describe(service, userId, { kind: "daily", quests: DAILY, doing: today, when: reasonToday(today) }),
    ...describe(service, userId, { kind: "once", quests: ONCE, doing: doerOf(service, userId), when: "" }),
  ];
}

interface Described<Doing> {
  kind: "daily" | "once";
  quests: readonly Quest<Doing>[];
  doing: Doing;
  when: string;
}

function describe<Doing>(service: Service, userId: string, { kind, quests, doing, when }: Described<Doing>) {
  return quests.map(({ id, reward, goal, progress }) => {
    const isClaimed = isEntered(service, userId, `quest ${id}${when}`);
    // What was done once stays done, whatever has become of it.
    const reached = isClaimed ? goal : Math.min(goal, progress(doing));
    return { id, kind, reward, goal, progress: reached, state: isClaimed ? "claimed" : "open" };
  });
}
