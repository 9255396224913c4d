/** How the service itself is doing, for those who look after it. */
import { accessSync, constants, statSync } from "node:fs";
import { join } from "node:path";
import { type IntervalHistogram, monitorEventLoopDelay } from "node:perf_hooks";
import { SERVICE_VERSION } from "../about/server-info";
import { signedInAdministrator } from "../accounts/administrators";
import { filesFolder } from "../attachments/disk";
import { conversationTables } from "../conversations/tables";
import { reminderTables } from "../reminders/reminder-records";
import type { Routes } from "../router";
import type { Service } from "../service";
import { addRequests } from "./api-requests";
import { Traffic } from "./traffic";

/**
 * The warning below spells out "five minutes" in words, so it has to change together with this
 * number.
 */
const LATE_MS = 5 * 60_000;
/**
 * Compared after the monitor's own step is taken off. Exactly 200 gives no warning, 201 does.
 */
const SLOW_LOOP_MS = 200;
/**
 * Serves both as the monitor's resolution and as what is subtracted from its readings, so the two
 * can't drift apart.
 */
const LOOP_STEP_MS = 50;

interface Watch {
  traffic: Traffic;
  /** It takes some power, so it begins when somebody wants to know. */
  loop: IntervalHistogram | null;
}

/**
 * countRequests and stopWatching get only the service and find its watch here. Held weakly, an
 * entry doesn't keep a service alive.
 */
const watches = new WeakMap<Service, Watch>();

/**
 * Calling this already has an effect: the new Traffic listens from here on, until stopWatching.
 * Call it once for a service, since a second call would replace the watch that stopWatching has to
 * find.
 */
export function healthRoutes(service: Service): Routes {
  const watch: Watch = { traffic: new Traffic(), loop: null };
  watches.set(service, watch);
  return {
    "GET /v1/admin/health": (call) => {
      // Comes first, so that nobody else can set off the loop monitor, which starts with the first
      // look.
      signedInAdministrator(service, call);
      // This name hides Node's own process inside the handler, which is why memory is read in
      // describeProcess, outside it.
      const process = describeProcess(watch);
      const storage = lookAtFiles(service);
      const reminders = { overdueUndelivered: countLateReminders(service), retrying: 0 };
      return {
        health: {
          version: SERVICE_VERSION,
          generatedAt: service.now(),
          uptimeSeconds: performance.now() / 1000,
          checks: {
            database: lookAtDatabase(service),
            mongodb: unmeasured("this service keeps everything in one database"),
            livekit: { available: true, configured: true },
            storage,
          },
          process,
          realtime: { onlineDevices: service.realtime.countDevices() },
          queues: {
            delivery: describeQueue(service),
            reminders,
            integrations: unmeasured("this service calls no apps"),
          },
          metrics: { ...watch.traffic.describe(), jobs: [], providers: [] },
          warnings: [
            !storage.reachable && "Files can't be kept at the moment.",
            reminders.overdueUndelivered > 0 && "Some reminders are more than five minutes late.",
            (process.eventLoopDelayP99Ms ?? 0) > SLOW_LOOP_MS && "The service is too busy to answer quickly.",
          ].filter((warning) => warning !== false),
        },
      };
    },
  };
}

function unmeasured(reason: string) {
  return { available: false, reason };
}

/**
 * The first look starts the monitor and has no delay to tell yet. Later looks read a histogram
 * that isn't reset in between, so it covers all the time since that first look.
 */
function describeProcess(watch: Watch) {
  const { rss: rssBytes, heapUsed: heapUsedBytes } = process.memoryUsage();
  if (watch.loop) {
    // Between two looks at the clock lies a step of its own.
    const delay = Math.round(watch.loop.percentile(99) / 1e6) - LOOP_STEP_MS;
    // The histogram counts in nanoseconds: 62,000,000 becomes 62 ms, and less the step of 50 that
    // is 12. A reading of 49 would give -1, hence the floor of zero.
    return { rssBytes, heapUsedBytes, eventLoopDelayP99Ms: Math.max(0, delay) };
  }
  watch.loop = monitorEventLoopDelay({ resolution: LOOP_STEP_MS });
  watch.loop.enable();
  // Null means not measured yet. The warning reads it as 0 and stays silent.
  return { rssBytes, heapUsedBytes, eventLoopDelayP99Ms: null };
}

/** With what was written last, which lies beside it. */
function lookAtDatabase({ folder }: Service) {
  // A missing file gives undefined instead of an error; other failures still throw.
  const sizes = ["service.db", "service.db-wal"].map((name) => {
    return statSync(join(folder, name), { throwIfNoEntry: false })?.size;
  });
  // Only the first file decides whether the database is ok. The second may be absent and then adds
  // 0.
  return { available: true, ok: sizes[0] !== undefined, sizeBytes: (sizes[0] ?? 0) + (sizes[1] ?? 0) };
}

function lookAtFiles(service: Service) {
  const disk = { available: true, backend: "disk" };
  try {
    // Returns nothing and throws if the folder is missing or can't be both read and written, so
    // getting past this line is the proof.
    accessSync(filesFolder(service), constants.R_OK | constants.W_OK);
    return { ...disk, reachable: true };
  } catch (error) {
    // Only the error's code goes out, such as ENOENT or EACCES, and not its message, which would
    // hold the path.
    return { ...disk, reachable: false, errorKind: (error as NodeJS.ErrnoException).code };
  }
}

function countLateReminders(service: Service): number {
  // With the clock at 1,000,000 the bound is 700,000: what was due around then or earlier is late.
  const before = { dueAt: service.now() - LATE_MS };
  return reminderTables(service).waiting.count({ isWaiting: true }, { before });
}

function describeQueue(service: Service) {
  const { queueOf } = conversationTables(service);
  const devices = service.devices.filter(({ revokedAt }) => revokedAt === null);
  // One entry for each device is enough as long as the list begins with the oldest. Devices with
  // an empty queue drop out.
  const oldest = devices.flatMap(({ id }) => queueOf.list({ deviceId: id }, { limit: 1 }));
  // Without entries this is Infinity, so the null below has to be chosen by the length. Entries
  // from 70,000 and 90,000 at a time of 100,000 give an age of 30 seconds.
  const since = Math.min(...oldest.map(({ createdAt }) => createdAt));
  return {
    items: queueOf.count({}),
    oldestAgeSeconds: oldest.length === 0 ? null : Math.round((service.now() - since) / 1000),
  };
}

/** Each second, since a record for each request would have the next one wait for the disk. */
export function countRequests(service: Service): void {
  // Taking the counts also empties them, so none is added twice. A service without a watch has
  // nothing to add.
  for (const [orgId, count] of watches.get(service)?.traffic.takeAnswered() ?? []) {
    addRequests(service, orgId, count);
  }
}

/** For a service that ends. */
export function stopWatching(service: Service): void {
  // Has to come before the end of the watch, or the requests since the last count would be missing
  // from the records.
  countRequests(service);
  watches.get(service)?.traffic.stop();
  watches.get(service)?.loop?.disable();
}
