/** A service of its own for each test file, with a clock that the test moves. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll } from "vitest";
import type { Clock } from "../clock";
import { type RunningService, type ServiceOptions, startService } from "../server";
import { expectWholeChanges } from "./whole-changes";

export interface TestService extends RunningService {
  /** The folder in which it keeps everything. */
  readonly data: string;
  readonly now: () => number;
  /** Moves the service's clock on. Resolves when all that has become due is done, if somebody is connected. */
  pass(milliseconds: number): Promise<void>;
  /** Stops the service and starts it again on the same data, once what happens in between is over. */
  restart(meanwhile?: () => void): Promise<void>;
  /** Stops the service and removes its data. */
  end(): Promise<void>;
}

/** For the first lines of a test file: the service ends with it. */
export async function serviceForFile(options?: Partial<ServiceOptions>): Promise<TestService> {
  const service = await startTestService(options);
  afterAll(() => service.end());
  return service;
}

export async function startTestService(options: Partial<ServiceOptions> = {}): Promise<TestService> {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const clock = new TestClock();
  const start = () => startService({ passwordCost: 2, ...options, data, clock });
  let running = await start();
  return {
    data,
    get origin() {
      return running.origin;
    },
    get mails() {
      return running.mails;
    },
    now: clock.now,
    trouble: (order) => running.trouble(order),
    stop: () => running.stop(),
    pass: (milliseconds) => clock.pass(milliseconds),
    async restart(meanwhile) {
      await running.stop();
      meanwhile?.();
      running = await start();
    },
    async end() {
      await running.stop();
      await rm(data, { recursive: true });
      expectWholeChanges();
    },
  };
}

/** Tells the time as any clock does, but nothing is done by it until the test moves it. */
class TestClock implements Clock {
  private ahead = 0;
  private work = async () => {};

  readonly now = () => Date.now() + this.ahead;

  everySecond(work: () => Promise<void>): () => void {
    this.work = work;
    return () => {
      this.work = async () => {};
    };
  }

  async pass(milliseconds: number): Promise<void> {
    this.ahead += milliseconds;
    await this.work();
  }
}
