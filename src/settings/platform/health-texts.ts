/** The service's health in words. */
import type { Measured, ServiceHealth } from "../../../contract/service-health";
import { formatByteSize } from "../../i18n/numbers";

/**
 * These three count seconds, while SLOW_MS below counts milliseconds.
 */
const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const SLOW_MS = 1000;
const MOST_ROUTES = 8;

/** From two of a unit on it is told in that one. */
export function formatUptime(seconds: number): string {
  // Floors, so a time is never overstated: 119 gives "119 s", 120 gives "2 min", 7199 gives "119
  // min" and 7200 gives "2 h". As days start at two, the plural is right without a special case.
  if (seconds < 2 * MINUTE) return `${Math.floor(seconds)} s`;
  if (seconds < 2 * HOUR) return `${Math.floor(seconds / MINUTE)} min`;
  if (seconds < 2 * DAY) return `${Math.floor(seconds / HOUR)} h`;
  return `${Math.floor(seconds / DAY)} days`;
}

/**
 * `format` runs just for a value that is available, so the callers' formatters needn't handle a
 * missing measurement; otherwise the reason takes its place.
 */
export function measuredOr<Value>(
  value: Measured<Value>,
  format: (known: Value & { available: true }) => string,
): string {
  return value.available ? format(value) : `not measured: ${value.reason}`;
}

type Route = ServiceHealth["metrics"]["routes"][number];

/** Without a number it took longer than any that is told. */
export function slowOrFailingRoutes({ metrics }: Pick<ServiceHealth, "metrics">): Route[] {
  // A missing `p95Ms` is read as SLOW_MS and so passes the filter. Without server errors, 999 ms
  // is left out and 1000 ms is kept. The cut keeps the first eight matches in the order of the
  // report, since nothing is sorted here.
  return metrics.routes
    .filter(({ serverErrors, p95Ms }) => serverErrors > 0 || (p95Ms ?? SLOW_MS) >= SLOW_MS)
    .slice(0, MOST_ROUTES);
}

type Pair = readonly [name: string, value: string];

interface HealthSection {
  title: string;
  pairs: readonly Pair[];
}

export function healthSections(health: ServiceHealth): HealthSection[] {
  const { jobs, providers } = health.metrics;
  const routes = slowOrFailingRoutes(health);
  // The order here is the order of the cards on the page. Outside services get a placeholder pair
  // when there are none, so that card stays and explains itself.
  const sections = [
    { title: "Checks", pairs: describeChecks(health) },
    { title: "Load", pairs: describeLoad(health) },
    { title: "Queues", pairs: describeQueues(health) },
    { title: "Background jobs (since start)", pairs: jobs.map(describeJob) },
    {
      title: "Outside services (since start)",
      pairs:
        providers.length === 0
          ? [["No calls yet", "email, push and storage appear after their first use"] as const]
          : providers.map(describeProvider),
    },
    { title: "Failing or slow requests", pairs: routes.map(describeRoute) },
  ];
  // Jobs and routes can be empty lists, and their cards then disappear instead of standing there
  // with a bare title.
  return sections.filter(({ pairs }) => pairs.length > 0);
}

function describeChecks({ checks }: ServiceHealth): Pair[] {
  const { database, mongodb, livekit, storage } = checks;
  return [
    [
      "Database",
      measuredOr(database, ({ ok, sizeBytes }) => `${ok ? "ok" : "NOT OK"} · ${formatByteSize(sizeBytes)}`),
    ],
    ["MongoDB", measuredOr(mongodb, ({ ok }) => (ok ? "ok" : "NOT ANSWERING"))],
    [
      "Calling (LiveKit)",
      measuredOr(livekit, ({ configured }) => (configured ? "configured" : "not configured")),
    ],
    [
      "File storage",
      measuredOr(storage, ({ backend, reachable, errorKind = "error" }) => {
        // When storage gives no `errorKind`, the default makes this "UNREACHABLE (error)".
        return `${backend} · ${reachable ? "reachable" : `UNREACHABLE (${errorKind})`}`;
      }),
    ],
  ];
}

function describeLoad({ metrics, process, realtime }: ServiceHealth): Pair[] {
  const { minutes, requests, serverErrors, errorRate, p95Ms } = metrics.window;
  const { rssBytes, heapUsedBytes, eventLoopDelayP99Ms } = process;
  // The rate is a fraction, so 0.025 becomes " (2.5 %)". Null leaves the brackets out.
  const share = errorRate === null ? "" : ` (${(100 * errorRate).toFixed(1)} %)`;
  // A null `p95Ms` can mean two things, and the number of requests tells them apart: none were
  // made, or they took longer than the scale reaches.
  const unknown = requests === 0 ? "no requests yet" : "over 5 s";
  return [
    [`Requests, last ${minutes} min`, String(requests)],
    ["Server errors", `${serverErrors}${share}`],
    ["Response time, 95th percentile", p95Ms === null ? unknown : `≤ ${p95Ms} ms`],
    [
      "Event-loop delay, 99th percentile",
      eventLoopDelayP99Ms === null ? "not measured yet" : `${eventLoopDelayP99Ms} ms`,
    ],
    ["Memory", `${formatByteSize(rssBytes)} (heap ${formatByteSize(heapUsedBytes)})`],
    ["Devices online", String(realtime.onlineDevices)],
  ];
}

function describeQueues({ queues }: ServiceHealth): Pair[] {
  const { delivery, reminders, integrations } = queues;
  // Null leaves just the count. An age of 90 with three items reads "3 · oldest 90 s".
  const age = delivery.oldestAgeSeconds;
  return [
    ["Waiting deliveries", `${delivery.items}${age === null ? "" : ` · oldest ${formatUptime(age)}`}`],
    ["Reminders late (> 5 min)", String(reminders.overdueUndelivered)],
    ["Reminders retrying", String(reminders.retrying)],
    [
      "App jobs",
      measuredOr(integrations, ({ jobsQueued, jobsDead, deliveriesFailed24h }) => {
        return `${jobsQueued} queued · ${jobsDead} gave up · ${deliveriesFailed24h} failed deliveries (24 h)`;
      }),
    ],
  ];
}

function describeJob({
  name,
  runs,
  failures,
  lastErrorKind,
  lastDurationMs,
}: ServiceHealth["metrics"]["jobs"][number]): Pair {
  // The last error and the duration bring their own separators, so leaving one out leaves no stray
  // dot: "12 runs · 1 failed · 40 ms".
  const last = lastErrorKind === null ? "" : ` · last: ${lastErrorKind}`;
  const time = lastDurationMs === null ? "" : ` · ${lastDurationMs} ms`;
  return [name, `${runs} runs · ${failures} failed${last}${time}`];
}

function describeProvider({
  name,
  ok,
  failed,
  lastErrorKind,
}: ServiceHealth["metrics"]["providers"][number]): Pair {
  return [name, `${ok} ok · ${failed} failed${lastErrorKind === null ? "" : ` · last: ${lastErrorKind}`}`];
}

function describeRoute({ route, count, serverErrors, p95Ms }: Route): Pair {
  // Null is written as "> 5000", the same bound as "over 5 s" in the load section. Otherwise 40
  // requests with 2 errors and a `p95Ms` of 250 read "40 · 2 errors · p95 ≤ 250 ms".
  return [route, `${count} · ${serverErrors} errors · p95 ${p95Ms === null ? "> 5000" : `≤ ${p95Ms}`} ms`];
}
