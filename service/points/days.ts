/** What people have done today in conversations, as far as somebody counts it. */
import { dayOf } from "../calendar-day";
import type { Service } from "../service";

export interface DayRecord {
  /** The user's. */
  id: string;
  day: number;
  /** In how many different ones they wrote, and the last of them. */
  minutes: number;
  lastMinute: number;
  /** Conversations they wrote in, and other people's messages that they reacted to and answered. */
  chats: readonly string[];
  reactions: readonly string[];
  replies: readonly string[];
}

/** No quest asks for more. */
const MOST_NOTED = 10;

function dayTable({ store }: Pick<Service, "store">) {
  return store.largeTable<DayRecord>("active_days");
}

/** A day that is over counts for nothing any more. */
export function dayRecord(service: Service, userId: string): DayRecord {
  const day = dayOf(service.now());
  const known = dayTable(service).get(userId);
  if (known?.day === day) return known;
  return { id: userId, day, minutes: 0, lastMinute: 0, chats: [], reactions: [], replies: [] };
}

export function keepDay(service: Service, record: DayRecord): void {
  dayTable(service).put(record);
}

export function noted(list: readonly string[], id: string | undefined): readonly string[] {
  return id === undefined || list.includes(id) || list.length >= MOST_NOTED ? list : [...list, id];
}

/** For an account that ends. */
export function removeDay(service: Service, userId: string): void {
  dayTable(service).remove(userId);
}
