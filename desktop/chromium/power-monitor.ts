/** Tells when the computer has woken from sleep. */
import { EventEmitter } from "node:events";
import { uptime } from "node:os";

const INTERVAL = 5_000;
const SHORTEST_SLEEP = 1;

/** Emits "resume" as Electron's does, at most a few seconds late. */
export const powerMonitor = new EventEmitter();

/** The seconds that the computer has slept since it was started: its clock counts them, the process's own doesn't. */
const secondsAsleep = () => uptime() - Number(process.hrtime.bigint()) / 1e9;

powerMonitor.once("newListener", () => {
  let before = secondsAsleep();
  setInterval(() => {
    const now = secondsAsleep();
    const hasSlept = now - before > SHORTEST_SLEEP;
    before = now;
    if (hasSlept) powerMonitor.emit("resume");
  }, INTERVAL).unref();
});
