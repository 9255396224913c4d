/**
 * What the service still knows of accounts that are no more: by which sessions and on which devices they were open. So
 * these can be told to erase what they hold, and a deletion whose answer was lost can be asked for again.
 */
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import { digest } from "../secrets";
import type { Service } from "../service";

interface EndRecord {
  /** The digest of the session's or device's id, which tells nobody whose it was. */
  id: string;
  endedAt: number;
}

/** As long as tokens can be renewed. */
const REMEMBERED_MS = 60 * DAY_MS;

function endTable({ store }: Service) {
  return store.table<EndRecord>("ended-accounts");
}

/** The ids are those of the account's sessions and devices. */
export function rememberEnd(service: Service, ids: readonly string[]): void {
  const endedAt = service.now();
  const ends = endTable(service);
  ends.removeWhere((end) => end.endedAt <= endedAt - REMEMBERED_MS);
  for (const id of ids) ends.put({ id: digest(id), endedAt });
}

/** When the account to which this session or device belonged was deleted; null for every other one. */
export function accountEndOf(service: Service, id: string): number | null {
  return endTable(service).get(digest(id))?.endedAt ?? null;
}

/** The browser that hears of it erases what it holds of the account. */
export function refuseEnded(service: Service, id: string): void {
  if (accountEndOf(service, id) === null) return;
  throw new ApiFailure(401, "account_disabled", "This account was deleted.");
}
