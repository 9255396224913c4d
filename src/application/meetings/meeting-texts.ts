/** How the times of a meeting read. */
import type { MeetingRecord, MeetingRepeat } from "../../../contract/communities/meeting-records";
import { localTimeZone, zonedWallClock } from "../../../contract/time/zoned-time";

/**
 * In the order of `getUTCDay`, which counts from Sunday as 0.
 */
const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"] as const;
/**
 * The fifth entry covers the days 29 to 31, which can only be the last of their weekday. The 28th
 * reads "fourth", even in a February that has no fifth.
 */
const WEEKS_OF_MONTH = ["first", "second", "third", "fourth", "last"] as const;

/** A zone that this machine doesn't know leaves the weekday out. */
export function describeRecurrence(repeat: MeetingRepeat, startsAt: number, timeZone: string): string {
  // The wall clock of the zone is held as if it were UTC, hence the UTC getters; local ones would
  // shift it a second time. For an unknown zone it is NaN, the weekday becomes undefined, and each
  // case below falls back to words without it.
  const shown = new Date(zonedWallClock(startsAt, timeZone));
  const weekday = WEEKDAYS[shown.getUTCDay()];
  const week = WEEKS_OF_MONTH[Math.floor((shown.getUTCDate() - 1) / 7)];
  switch (repeat) {
    case "none":
      return "Does not repeat";
    case "weekly":
      return weekday ? `Weekly on ${weekday}` : "Weekly";
    case "biweekly":
      return weekday ? `Every other ${weekday}` : "Every other week";
    case "monthly":
      return weekday ? `Monthly on the ${week} ${weekday}` : "Monthly";
    case "yearly":
      return "Every year";
  }
}

/** Like "Tue 5 Mar, 14:00–15:30". */
export function formatMeetingTimeRange(startsAt: number, endsAt: number, timeZone: string): string {
  // Unlike `describeRecurrence`, this throws a RangeError for a zone that Intl doesn't know.
  const day = new Intl.DateTimeFormat("en-GB", {
    weekday: "short",
    day: "numeric",
    month: "short",
    timeZone,
  });
  // With h23 half past midnight reads 00:30, not 24:30.
  const clock = new Intl.DateTimeFormat("en-GB", {
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
    timeZone,
  });
  return `${day.format(startsAt).replace(",", "")}, ${clock.format(startsAt)}–${clock.format(endsAt)}`;
}

export interface MeetingNotice {
  title: string;
  body: string;
  /** The room's. */
  conversationId: string | null;
}

/** Null for those who won't be there. */
export function startingSoonNotice(meeting: MeetingRecord, timeZone = localTimeZone()): MeetingNotice | null {
  // Those who haven't answered yet are still told.
  if (meeting.cancelled || meeting.myResponse === "declined") return null;
  const { title, startsAt, endsAt, room } = meeting;
  const times = formatMeetingTimeRange(startsAt, endsAt, timeZone);
  return {
    title: `Starting soon: ${title}`,
    body: room?.name ? `${times} · #${room.name}` : times,
    conversationId: room?.id ?? null,
  };
}
