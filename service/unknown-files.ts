/**
 * Files that no record leads to. Whoever has put back an older copy of the records may still put back the newest one, which
 * knows them. So they stay for as long as the service keeps anything that isn't in use.
 */
import { DAY_MS } from "../contract/time/durations";
import type { Service } from "./service";

interface UnknownFileRecord {
  /** Where it lies in the data folder. */
  id: string;
  since: number;
}

/** As long as reports. */
const KEPT_MS = 90 * DAY_MS;

/** To be asked for each file at a start: whether it has been unknown for so long that it may go. */
export function mayRemoveFile(service: Service, path: string, isKnown: boolean): boolean {
  const unknown = service.store.table<UnknownFileRecord>("unknown-files");
  const since = unknown.get(path)?.since;
  const now = service.provenNow();
  const isOver = !isKnown && since !== undefined && since <= now - KEPT_MS;
  if (isKnown || isOver) unknown.remove(path);
  else if (since === undefined) unknown.put({ id: path, since: now });
  return isOver;
}
