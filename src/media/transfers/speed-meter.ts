/** How fast a file goes out, measured from one report of progress to a later one. */
import type { TransferFile } from "./transfer-job";

const SHORTEST_MS = 1500;
const FEWEST_BYTES = 65_536;

type Progress = Pick<TransferFile, "phase" | "done" | "total">;
type Speed = Pick<TransferFile, "speedBps" | "remainingSeconds">;

const UNKNOWN: Speed = { speedBps: null, remainingSeconds: null };

export class SpeedMeter {
  private speed = UNKNOWN;
  private phase: TransferFile["phase"] | null = null;
  private done = 0;
  /** Where the present measurement began. */
  private start = { done: 0, at: 0 };

  /** `at` is the time of this report in milliseconds. */
  report({ phase, done, total }: Progress, at: number): Speed {
    if (phase !== this.phase || done < this.done) {
      this.speed = UNKNOWN;
      this.start = { done, at };
    }
    this.phase = phase;
    this.done = done;
    const bytes = done - this.start.done;
    const elapsed = at - this.start.at;
    if (phase === "uploading" && elapsed >= SHORTEST_MS && bytes >= FEWEST_BYTES) {
      const speedBps = (bytes * 1000) / elapsed;
      this.speed = { speedBps, remainingSeconds: Math.ceil(Math.max(0, total - done) / speedBps) };
      this.start = { done, at };
    }
    return this.speed;
  }
}
