/** What the service measures of itself. */
import * as v from "valibot";
import { record } from "./reading/record";

const number = v.number();
/**
 * Null passes here, but an absent member still fails, since `v.nullable` doesn't make it optional.
 */
const numberOrNull = v.nullable(v.number());
const textOrNull = v.nullable(v.string());

/** Or the reason why it isn't known. */
function measured<const Entries extends v.ObjectEntries>(entries: Entries) {
  // `available` decides which shape is read. For the database, `{ available: true, ok: true,
  // sizeBytes: 5 }` needs both figures, and `{ available: false, reason: "off" }` reads without
  // them.
  return v.variant("available", [
    v.object({ available: v.literal(true), ...entries }),
    v.object({ available: v.literal(false), reason: v.string() }),
  ]);
}
/**
 * The same two shapes as a type: what `Value` holds can be used only after a test that `available`
 * is true.
 */
export type Measured<Value> = (Value & { available: true }) | { available: false; reason: string };

/**
 * Apart from `errorKind`, no member may be left out of the shape it belongs to. A missing one
 * fails the whole reading, not just its part, because a record returns the first failure and the
 * records around it pass that on.
 */
export const ServiceHealth = record({
  version: v.string(),
  generatedAt: number,
  uptimeSeconds: number,
  checks: record({
    database: measured({ ok: v.boolean(), sizeBytes: number }),
    mongodb: measured({ ok: v.boolean() }),
    livekit: measured({ configured: v.boolean() }),
    storage: measured({
      backend: v.string(),
      reachable: v.boolean(),
      errorKind: v.optional(v.string()),
    }),
  }),
  process: record({ rssBytes: number, heapUsedBytes: number, eventLoopDelayP99Ms: numberOrNull }),
  realtime: record({ onlineDevices: number }),
  queues: record({
    delivery: record({ items: number, oldestAgeSeconds: numberOrNull }),
    reminders: record({ overdueUndelivered: number, retrying: number }),
    integrations: measured({ jobsQueued: number, jobsDead: number, deliveriesFailed24h: number }),
  }),
  metrics: record({
    window: record({
      minutes: number,
      requests: number,
      serverErrors: number,
      errorRate: numberOrNull,
      p95Ms: numberOrNull,
    }),
    routes: v.array(record({ route: v.string(), count: number, serverErrors: number, p95Ms: numberOrNull })),
    jobs: v.array(
      record({
        name: v.string(),
        runs: number,
        failures: number,
        lastDurationMs: numberOrNull,
        lastErrorKind: textOrNull,
      }),
    ),
    providers: v.array(record({ name: v.string(), ok: number, failed: number, lastErrorKind: textOrNull })),
  }),
  warnings: v.array(v.string()),
});
export type ServiceHealth = v.InferOutput<typeof ServiceHealth>;
