/** What earns Embers. The service pays by these, and the page tells them. */
export const EMBER_RATES = {
  /** The first visit of a day, by the calendar of UTC. */
  visit: 5,
  /** Every seventh day in a row with a visit. */
  streak: 30,
  streakDays: 7,
  /** So many minutes in which somebody wrote. */
  chatPoints: 5,
  chatMinutes: 5,
  /** Somebody who was invited has stayed so many days. */
  invite: 100,
  inviteDays: 7,
} as const;
