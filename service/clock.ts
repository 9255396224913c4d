/**
 * Runs what the areas do on a clock. While nobody is connected there is nobody to tell, so it rests: who comes back first
 * sets off what has become due.
 */
import type { Service } from "./service";

const TICK_MS = 1000;

export function runClock(service: Service, log: (line: string) => void): void {
  const { realtime, areas } = service;
  let connections = 0;
  let ticking: ReturnType<typeof setInterval> | undefined;
  const tick = () => {
    for (const area of areas) {
      try {
        area.everySecond?.(service);
      } catch (error) {
        // The others still have their turn, and the next second may go better.
        log(`The clock failed: ${error instanceof Error ? error.stack : error}`);
      }
    }
  };
  realtime.onOnline(() => {
    connections += 1;
    ticking ??= setInterval(tick, TICK_MS);
    tick();
  });
  realtime.onOffline(() => {
    connections -= 1;
    if (connections > 0) return;
    clearInterval(ticking);
    ticking = undefined;
  });
}
