/**
 * Warnings from the service's staff. Each counts for a set number of days, and how many of them run says what somebody can't
 * do for now, in every place.
 */
import { ApiFailure } from "../failure";
import type { Service } from "../service";

export interface WarningRecord {
  id: string;
  userId: string;
  reason: string;
  createdAt: number;
  expiresAt: number;
}

/** By the number of running warnings. */
export const LEVELS = ["good", "limited", "very_limited", "suspended"] as const;
type Level = (typeof LEVELS)[number];

export function warningTable({ store }: Pick<Service, "store">) {
  return store.table<WarningRecord>("warnings");
}

/** The first to end comes first. */
export function warningsOf(service: Pick<Service, "store" | "now">, userId: string): WarningRecord[] {
  return warningTable(service)
    .listBy("userId", userId)
    .filter(({ expiresAt }) => expiresAt > service.now())
    .sort((one, other) => one.expiresAt - other.expiresAt);
}

export function levelOf(warnings: readonly WarningRecord[]): Level {
  return LEVELS[warnings.length] ?? "suspended";
}

/** What each level takes away, with all that the levels before it have taken. */
const LOST: Readonly<Record<Exclude<Level, "good">, string>> = {
  limited: "Your account is limited: you can't start communities or make invitations until the warning ends.",
  very_limited:
    "Your account is very limited: you can't start new conversations or join communities until a warning ends.",
  suspended: "Your account is suspended: you can read, but you can't send messages until a warning ends.",
};

/** Refuses whoever has so many warnings, or more. */
export function checkAccountStanding(
  service: Pick<Service, "store" | "now">,
  userId: string,
  lostAt: keyof typeof LOST,
): void {
  if (warningsOf(service, userId).length < LEVELS.indexOf(lostAt)) return;
  throw new ApiFailure(403, "account_limited", LOST[lostAt]);
}
