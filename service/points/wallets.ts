/**
 * What people have earned and spent. Each amount is kept under what it is for, such as the visit of one day, so that
 * asking again never pays twice.
 */
import { DAY_MS } from "../../contract/time/durations";
import type { Service } from "../service";

export interface WalletRecord {
  /** The user's. */
  id: string;
  balance: number;
  /** Ever; spending doesn't lower it. */
  earned: number;
  level: number;
  /** How many people have stayed whom they invited. */
  invited: number;
  /** Days in a row, up to the last visit. */
  streak: number;
  longestStreak: number;
  /** The number of that day, counted from the beginning of 1970. */
  visitedOn: number | null;
  /** How many minutes they have written in, ever. */
  talkedMinutes: number;
}

interface EntryRecord {
  /** The user's, and what it is for. */
  id: string;
  userId: string;
  kind: "visit" | "streak" | "chat" | "invite" | "quest" | "level";
  /** Less than nothing where it was spent. */
  amount: number;
  /** The quest, or the level that was reached. */
  detail: string | null;
  at: number;
}

const EMPTY: Omit<WalletRecord, "id"> = {
  balance: 0,
  earned: 0,
  level: 1,
  invited: 0,
  streak: 0,
  longestStreak: 0,
  visitedOn: null,
  talkedMinutes: 0,
};

export function walletTables({ store }: Pick<Service, "store">) {
  const entries = store.largeTable<EntryRecord>("embers");
  return {
    wallets: store.table<WalletRecord>("wallets"),
    entries,
    entriesOf: entries.index("userId", "at"),
    entriesOfKind: entries.index("userId", "kind", "at"),
  };
}

export function walletOf(service: Service, userId: string): WalletRecord {
  return walletTables(service).wallets.get(userId) ?? { id: userId, ...EMPTY };
}

export function changeWallet(
  service: Service,
  userId: string,
  change: Partial<Omit<WalletRecord, "id">>,
): WalletRecord {
  return walletTables(service).wallets.put({ ...walletOf(service, userId), ...change });
}

/** New accounts wait for a day: nobody makes them by the dozen for what they earn. */
export function isEarning(service: Service, userId: string): boolean {
  const user = service.users.get(userId);
  return user !== undefined && !user.isBot && user.createdAt + DAY_MS <= service.now();
}

/** What an amount is for, as its id keeps it. */
const entryId = (userId: string, reason: string) => `${userId} ${reason}`;

export function isEntered(service: Service, userId: string, reason: string): boolean {
  return walletTables(service).entries.get(entryId(userId, reason)) !== undefined;
}

type Amount = Pick<EntryRecord, "kind" | "amount"> & { detail?: string };

/** Answers whether it counts: for the same reason it does so once. */
export function enter(
  service: Service,
  userId: string,
  reason: string,
  { kind, amount, detail }: Amount,
): boolean {
  if (isEntered(service, userId, reason)) return false;
  service.store.together(() => {
    const entry = { id: entryId(userId, reason), userId, kind, amount, detail: detail ?? null };
    walletTables(service).entries.put({ ...entry, at: service.now() });
    const { balance, earned } = walletOf(service, userId);
    changeWallet(service, userId, { balance: balance + amount, earned: earned + Math.max(0, amount) });
  });
  return true;
}

/** The pages on which the person looks at what they have. */
export function tellOwner({ realtime }: Service, userId: string): void {
  realtime.sendToUsers([userId], { t: "user.updated", userId });
}

/** For an account that ends. */
export function removeWallet(service: Service, userId: string): void {
  const { wallets, entriesOf } = walletTables(service);
  wallets.remove(userId);
  entriesOf.removeAll({ userId });
}
