/** How long people have been in voice channels lately. The calls themselves leave no trace of it. */
import { DAY_MS, MINUTE_MS } from "../../contract/time/durations";
import { callTables } from "../calls/records";
import type { Service } from "../service";

const WEEK_MS = 7 * DAY_MS;

interface StayRecord {
  /** The call's, the person's and the time at which they came. */
  id: string;
  userId: string;
  conversationId: string;
  from: number;
  until: number;
}

function stayTable({ store }: Pick<Service, "store">) {
  const stays = store.largeTable<StayRecord>("voice_stays");
  return {
    stays,
    staysIn: stays.index("conversationId", "until"),
    staysOf: stays.index("userId"),
    staysByEnd: stays.index("until"),
  };
}

/** Whole minutes are exact enough, and spare the disk. */
export function noteStays(service: Pick<Service, "store" | "now">): void {
  const { stays, staysByEnd } = stayTable(service);
  const now = service.now();
  const rooms = callTables(service).live.listBy("voiceRoom", true);
  for (const { id: callId, conversationId, participants } of rooms) {
    for (const { userId, joinedAt: from } of participants) {
      const until = now - ((now - from) % MINUTE_MS);
      const id = `${callId} ${userId} ${from}`;
      if (until <= from || stays.get(id)?.until === until) continue;
      stays.put({ id, userId, conversationId, from, until });
      staysByEnd.removeAll({}, { before: { until: now - WEEK_MS } });
    }
  }
}

export function staysThisWeek(service: Pick<Service, "store" | "now">, conversationId: string): StayRecord[] {
  return stayTable(service).staysIn.list({ conversationId }, { after: { until: service.now() - WEEK_MS } });
}

/** By person. Who was in two places at once was there once. */
export function minutesOf(
  { now }: Pick<Service, "now">,
  stays: readonly StayRecord[],
): ReadonlyMap<string, number> {
  const began = now() - WEEK_MS;
  const covered = new Map<string, { until: number; time: number }>();
  for (const { userId, from, until } of [...stays].sort((one, other) => one.from - other.from)) {
    const known = covered.get(userId) ?? { until: began, time: 0 };
    const time = known.time + Math.max(0, until - Math.max(from, known.until));
    covered.set(userId, { until: Math.max(until, known.until), time });
  }
  return new Map([...covered].map(([userId, { time }]) => [userId, Math.floor(time / MINUTE_MS)]));
}

/** For a channel that ends. */
export function removeStaysIn(service: Service, conversationId: string): void {
  stayTable(service).staysIn.removeAll({ conversationId });
}

/** For an account that ends. */
export function removeStays(service: Service, userId: string): void {
  stayTable(service).staysOf.removeAll({ userId });
}
