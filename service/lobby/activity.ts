/** Who has been busy in a community. Counting begins with the first question; after it only what is new is read. */
import { DAY_MS } from "../../contract/time/durations";
import { conversationTables } from "../conversations/tables";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

const WEEK_MS = 7 * DAY_MS;

/** A week moves on slowly, and counting it anew takes longer than reading what was said since. */
const COUNTED_ANEW_MS = 10 * 60_000;

interface Week {
  countedAt: number;
  upTo: number;
  /** By who said it. */
  counts: Map<string, number>;
}

interface Invited {
  upTo: number;
  /** Who made an invitation, by the end of its code. */
  makers: Map<string, string>;
  counts: Map<string, number>;
}

interface Counted {
  weeks: Map<string, Week>;
  invited: Map<string, Invited>;
}

const memory = new WeakMap<Service, Counted>();

function countedIn(service: Service): Counted {
  const known = memory.get(service) ?? { weeks: new Map(), invited: new Map() };
  memory.set(service, known);
  return known;
}

/** How much each person has said that everybody in the channel could read. */
export function saidThisWeek(service: Service, conversationId: string): ReadonlyMap<string, number> {
  const { weeks } = countedIn(service);
  const now = service.now();
  const known = weeks.get(conversationId);
  const isFresh = known && Math.abs(now - known.countedAt) < COUNTED_ANEW_MS;
  const week = isFresh ? known : countWeek(service, conversationId, now);
  weeks.set(conversationId, week);
  const news = conversationTables(service).history.list(
    { conversationId, onlyFor: null },
    { after: { serverTs: week.upTo } },
  );
  for (const { senderUserId, serverTs } of news) {
    week.upTo = serverTs;
    week.counts.set(senderUserId, (week.counts.get(senderUserId) ?? 0) + 1);
  }
  return week.counts;
}

export function messagesThisWeek(service: Service, conversationId: string): number {
  return [...saidThisWeek(service, conversationId).values()].reduce((sum, count) => sum + count, 0);
}

function countWeek(service: Service, conversationId: string, now: number): Week {
  const { history, historyOfSender } = conversationTables(service);
  const all = { conversationId, onlyFor: null };
  const [last] = history.list(all, { limit: 1, descending: true });
  const counts = historyOfSender.countEach("senderUserId", all, { serverTs: now - WEEK_MS });
  return { countedAt: now, upTo: last?.serverTs ?? 0, counts };
}

/** How many people have come through each member's invitations. */
export function invitedBy(service: Service, orgId: string): ReadonlyMap<string, number> {
  const { invited } = countedIn(service);
  const known = invited.get(orgId) ?? { upTo: 0, makers: new Map(), counts: new Map() };
  invited.set(orgId, known);
  const { makers, counts } = known;
  const lines = orgTables(service).activityOfKind.list(
    { orgId, subject: "invite" },
    { after: { id: known.upTo } },
  );
  for (const { id, action, actorId, detail } of lines) {
    known.upTo = id;
    if (detail === null) continue;
    if (action === "invite.create") makers.set(detail, actorId);
    const maker = action === "invite.accept" ? makers.get(detail) : undefined;
    if (maker) counts.set(maker, (counts.get(maker) ?? 0) + 1);
  }
  return counts;
}
