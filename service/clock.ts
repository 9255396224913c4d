/**
 * The service's time, and what the areas do as it passes. While nobody is connected there is nobody to tell, so they rest:
 * who comes back first sets off what has become due.
 */
import type { Area, Service } from "./service";

const SECOND_MS = 1000;

/** Tests bring one that they move themselves. */
export interface Clock {
  readonly now: () => number;
  /** Has this done each second, until what it gives is called. */
  everySecond(work: () => Promise<void>): () => void;
}

export const SYSTEM_CLOCK: Clock = {
  now: Date.now,
  everySecond(work) {
    const ticking = setInterval(work, SECOND_MS);
    return () => clearInterval(ticking);
  },
};

export function runClock(service: Service, clock: Clock): void {
  const { realtime, areas } = service;
  let connections = 0;
  let rest = () => {};
  const work = async () => {
    await Promise.all(areas.map((area) => doWhatIsDue(service, area)));
  };
  realtime.onOnline(() => {
    connections += 1;
    if (connections === 1) rest = clock.everySecond(work);
    return work();
  });
  realtime.onOffline(() => {
    connections -= 1;
    if (connections === 0) rest();
  });
}

async function doWhatIsDue(service: Service, area: Area): Promise<void> {
  try {
    await area.everySecond?.(service);
  } catch (error) {
    // The others still have their turn, and the next second may go better.
    service.log(`The clock failed: ${error instanceof Error ? error.stack : error}`);
  }
}
