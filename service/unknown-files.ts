import { statSync } from "node:fs";
import { join } from "node:path";
import { DAY_MS } from "../contract/time/durations";
import type { Service } from "./service";

/** As long as reports. */
const KEPT_MS = 90 * DAY_MS;

/**
 * Whether a file in the data folder may go to which no record leads. Whoever has put back an older copy of the records may
 * still put back the newest one, which knows it.
 */
export function mayRemoveUnknown({ folder, provenNow }: Service, path: string): boolean {
  return statSync(join(folder, path)).mtimeMs <= provenNow() - KEPT_MS;
}
