/** The days on which people were there. */
import { EMBER_RATES } from "../../contract/accounts/ember-rates";
import { dayOf } from "../calendar-day";
import type { Service } from "../service";
import { changeWallet, enter, isEarning, type WalletRecord, walletOf } from "./wallets";

/** Answers whether it was the first of the day. */
export function visit(service: Service, userId: string): boolean {
  const today = dayOf(service.now());
  const { visitedOn, streak, longestStreak } = walletOf(service, userId);
  if (visitedOn === today || !isEarning(service, userId)) return false;
  const days = visitedOn === today - 1 ? streak + 1 : 1;
  return service.store.together(() => {
    changeWallet(service, userId, {
      visitedOn: today,
      streak: days,
      longestStreak: Math.max(days, longestStreak),
    });
    if (days % EMBER_RATES.streakDays === 0) {
      enter(service, userId, `streak ${today}`, { kind: "streak", amount: EMBER_RATES.streak });
    }
    return enter(service, userId, `visit ${today}`, { kind: "visit", amount: EMBER_RATES.visit });
  });
}

/** It ends with a day that was left out. */
export function streakOf({ visitedOn, streak }: WalletRecord, now: number): number {
  return visitedOn !== null && visitedOn >= dayOf(now) - 1 ? streak : 0;
}
