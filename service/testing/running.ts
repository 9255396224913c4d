/** A service of its own for each test file, with a clock that the test can move. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll } from "vitest";
import { type RunningService, type ServiceOptions, startService } from "../server";

export interface TestService extends RunningService {
  /** The folder in which it keeps everything. */
  readonly data: string;
  /** Moves the service's clock on. */
  pass(milliseconds: number): void;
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
  let ahead = 0;
  const start = () => startService({ passwordCost: 2, ...options, data, now: () => Date.now() + ahead });
  let running = await start();
  return {
    data,
    get origin() {
      return running.origin;
    },
    get mails() {
      return running.mails;
    },
    trouble: (order) => running.trouble(order),
    stop: () => running.stop(),
    pass(milliseconds) {
      ahead += milliseconds;
    },
    async restart(meanwhile) {
      await running.stop();
      meanwhile?.();
      running = await start();
    },
    async end() {
      await running.stop();
      await rm(data, { recursive: true });
    },
  };
}
