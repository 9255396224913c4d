/** Turns what a clock in some time zone shows into a moment, and back. */

export function localTimeZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone;
}

/**
 * The date and time that the zone shows at a moment, as the moment when they show in UTC. Not a number when this
 * machine doesn't know the zone.
 */
export function zonedWallClock(instant: number, timeZone: string): number {
  try {
    const parts = new Intl.DateTimeFormat("en-US", {
      timeZone,
      year: "numeric",
      month: "numeric",
      day: "numeric",
      hour: "numeric",
      minute: "numeric",
      second: "numeric",
      hourCycle: "h23",
    }).formatToParts(instant);
    const read = (type: Intl.DateTimeFormatPartTypes) =>
      Number(parts.find((part) => part.type === type)?.value);
    return Date.UTC(
      read("year"),
      read("month") - 1,
      read("day"),
      read("hour"),
      read("minute"),
      read("second"),
    );
  } catch {
    return Number.NaN;
  }
}

/** The moment when a clock in the zone shows a date (YYYY-MM-DD) and time (HH:MM). Null when there is none. */
export function zonedTimeToInstant(date: string, time: string, timeZone: string): number | null {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date) || !/^([01]\d|2[0-3]):[0-5]\d$/.test(time)) return null;
  const shown = Date.parse(`${date}T${time}Z`);
  // Some engines read 30 February as 1 March.
  if (Number.isNaN(shown) || !new Date(shown).toISOString().startsWith(date)) return null;
  // The zone's offset is that of the moment itself, which the first guess may miss by a change of the clocks.
  const guess = shown - offsetAt(shown, timeZone);
  const instant = shown - offsetAt(guess, timeZone);
  return Number.isFinite(instant) ? instant : null;
}

function offsetAt(instant: number, timeZone: string): number {
  return zonedWallClock(instant, timeZone) - instant;
}
