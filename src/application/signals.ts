/**
 * Coarse usage events to the service, and the experiment variants that it assigns to the account. Both are off
 * unless the server offers them. Nothing is stored on the device, and nothing here ever reaches the user.
 */
import * as v from "valibot";
import { record } from "../../contract/reading/record";

const MOST_WAITING = 200;
const BATCH_SIZE = 50;
const FLUSH_DELAY_MS = 30_000;

export interface AnalyticsEvent {
  name: string;
  props?: Record<string, string>;
  value?: number;
}

export const ExperimentsAnswer = record({
  mode: v.optional(v.string(), "off"),
  /** The server wants events from this client. */
  analytics: v.optional(v.boolean(), false),
  assignments: v.optional(
    v.array(record({ experiment: v.string(), variant: v.string(), layer: v.optional(v.string(), "") })),
    [],
  ),
});
export type ExperimentsAnswer = v.InferOutput<typeof ExperimentsAnswer>;

/** A number told roughly, so that events say nothing exact about anyone. */
export function countBucket(count: number): string {
  if (count <= 0) return "0";
  if (count <= 1) return "1";
  return count <= 5 ? "2-5" : "6+";
}

/** The events that wait, oldest first. Beyond its capacity the oldest are lost. */
export class AnalyticsQueue {
  private events: AnalyticsEvent[] = [];

  constructor(private readonly capacity = MOST_WAITING) {}

  get size(): number {
    return this.events.length;
  }

  add(event: AnalyticsEvent): void {
    this.keepNewest([...this.events, event]);
  }

  take(count = BATCH_SIZE): AnalyticsEvent[] {
    return this.events.splice(0, count);
  }

  putBack(events: AnalyticsEvent[]): void {
    this.keepNewest([...events, ...this.events]);
  }

  clear(): void {
    this.events = [];
  }

  private keepNewest(events: AnalyticsEvent[]): void {
    this.events = events.slice(Math.max(0, events.length - this.capacity));
  }
}

export interface ExperimentClientDependencies {
  /** Empty until the server is known. */
  features(): readonly string[];
  getExperiments(): Promise<ExperimentsAnswer>;
  send(events: AnalyticsEvent[]): Promise<unknown>;
  schedule?(callback: () => void, milliseconds: number): unknown;
}

export class ExperimentClient {
  private assignments = new Map<string, string>();
  private analyticsOn = false;
  private readonly queue = new AnalyticsQueue();
  private readonly exposed = new Set<string>();
  private isFlushScheduled = false;

  constructor(private readonly dependencies: ExperimentClientDependencies) {}

  get enabled(): boolean {
    return this.analyticsOn;
  }

  async refresh(): Promise<void> {
    const features = this.dependencies.features();
    if (!features.includes("experiments")) {
      this.assignments.clear();
      this.analyticsOn = false;
      return;
    }
    const answer = await this.dependencies.getExperiments().catch(() => null);
    if (!answer) return;
    this.assignments = new Map(answer.assignments.map(({ experiment, variant }) => [experiment, variant]));
    this.analyticsOn = answer.analytics && features.includes("analytics-events");
    if (!this.analyticsOn) this.queue.clear();
  }

  variant(experiment: string, fallback: string): string {
    return this.assignments.get(experiment) ?? fallback;
  }

  /** Reports once that the user has met an experiment. */
  markExposed(experiment: string): void {
    const variant = this.assignments.get(experiment);
    if (variant === undefined || this.exposed.has(experiment)) return;
    this.exposed.add(experiment);
    this.track("experiment.exposed", { experiment, variant });
  }

  track(name: string, props: Record<string, string> = {}, value?: number): void {
    if (!this.analyticsOn) return;
    const event: AnalyticsEvent = { name };
    if (Object.keys(props).length > 0) event.props = props;
    if (value !== undefined) event.value = value;
    this.queue.add(event);
    this.scheduleFlush();
  }

  /** Sends all that waits, and stops at the first failure: a later event tries again. */
  async flush(): Promise<void> {
    while (this.analyticsOn) {
      const batch = this.queue.take();
      if (batch.length === 0) return;
      try {
        await this.dependencies.send(batch);
      } catch {
        this.queue.putBack(batch);
        return;
      }
    }
  }

  /** Drops what waits; a flush that is still scheduled then sends nothing. */
  stop(): void {
    this.analyticsOn = false;
    this.queue.clear();
  }

  private scheduleFlush(): void {
    if (this.isFlushScheduled) return;
    this.isFlushScheduled = true;
    const schedule = this.dependencies.schedule ?? setTimeout;
    schedule(() => {
      this.isFlushScheduled = false;
      void this.flush();
    }, FLUSH_DELAY_MS);
  }
}
