/** What a community has and does, in numbers: never what is said there, nor by whom. */
import { USAGE_METRIC_LABELS } from "../../contract/communities/usage-labels";
import { DAY_MS } from "../../contract/time/durations";
import { storedIn } from "../attachments/storage";
import { dayOf } from "../calendar-day";
import { activeRoles } from "../communities/describe-role";
import { conversationTables } from "../conversations/tables";
import { type Limited, limitOf } from "../org-limits";
import { channelsIn, countPeople, memberIdsOfOrg } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import type { Service } from "../service";
import { countWebhooks } from "../webhooks/webhook-records";
import { requestsOn } from "./api-requests";

/** Limits count the same things. */
const COUNTED: readonly [Limited, (service: Service, org: OrgRecord) => number][] = [
  ["members", (service, { id }) => countPeople(service, id)],
  ["storage.bytes", (service, { id }) => storedIn(service, id).bytes],
  ["roles.custom", (service, org) => activeRoles(service, org).length],
  ["integrations.webhooks", (service, { id }) => countWebhooks(service, id)],
];

export function describeLimits(service: Service, org: OrgRecord) {
  return COUNTED.map(([key, count]) => {
    const { limit, source } = limitOf(service, org.id, key);
    const used = count(service, org);
    const label = USAGE_METRIC_LABELS[key];
    return { key, label, limit, used, available: limit === null || used < limit, source };
  });
}

export function countAll(service: Service, org: OrgRecord): Record<string, number> {
  return Object.fromEntries(COUNTED.map(([key, count]) => [key, count(service, org)]));
}

/** Since the day that lies so many days back, by the calendar of UTC. Members and files are those of today. */
export function measure(service: Service, org: OrgRecord, days: number) {
  const today = dayOf(service.now());
  const first = today - days + 1;
  const byDay = (countOn: (day: number) => number) =>
    Array.from({ length: days }, (_, place) => ({
      day: new Date((first + place) * DAY_MS).toISOString().slice(0, 10),
      value: countOn(first + place),
    }));
  const sent = byDay(() => 0);
  for (const { id } of channelsIn(service, org.id)) countMessages(service, id, first, sent);
  const total = { kind: "total", daily: [] };
  return {
    days,
    metrics: [
      {
        ...total,
        metric: "seats.members",
        label: "Members",
        total: countPeople(service, org.id),
      },
      {
        ...total,
        metric: "seats.active_30d",
        label: "Active members",
        total: countActive(service, org, first * DAY_MS),
      },
      { ...total, metric: "storage.bytes", label: "Stored files", total: storedIn(service, org.id).bytes },
      counter("messages.sent", "Messages", sent),
      counter("api.requests", "API requests", byDay(requestsOn(service, org.id))),
    ],
  };
}

function counter(metric: string, label: string, daily: readonly { day: string; value: number }[]) {
  return { metric, label, kind: "counter", total: daily.reduce((sum, { value }) => sum + value, 0), daily };
}

function countMessages(
  service: Service,
  conversationId: string,
  first: number,
  daily: { value: number }[],
): void {
  const { history } = conversationTables(service);
  const place = { conversationId, onlyFor: null };
  const nextAfter = (serverTs: number) => history.list(place, { after: { serverTs }, limit: 1 })[0];
  // From one day on which something was said to the next: most channels are quiet on most days.
  for (let next = nextAfter(first * DAY_MS - 1); next; ) {
    const day = dayOf(next.serverTs);
    const end = (day + 1) * DAY_MS;
    const figure = daily[day - first];
    const range = { after: { serverTs: day * DAY_MS - 1 }, before: { serverTs: end } };
    if (figure) figure.value += history.count(place, range);
    next = nextAfter(end - 1);
  }
}

/** Who has had the app open since. */
function countActive(service: Service, { id }: OrgRecord, since: number): number {
  const isActive = (userId: string) =>
    service.devices.listBy("userId", userId).some(({ lastSeenAt }) => (lastSeenAt ?? 0) >= since);
  return memberIdsOfOrg(service, id).filter(isActive).length;
}
