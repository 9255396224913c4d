/**
 * What the service still knows of accounts that are no more: by which sessions they were open. So their other devices can
 * be told to erase what they hold, and a deletion whose answer was lost can be asked for again.
 */
import { DAY_MS } from "../../desktop/shared/durations";
import { digest } from "../secrets";
import type { Service } from "../service";

interface EndedSessionRecord {
  /** The digest of the session's id, which tells nobody whose it was. */
  id: string;
  endedAt: number;
}

/** As long as tokens can be renewed. */
const REMEMBERED_MS = 60 * DAY_MS;

function endedTable({ store }: Service) {
  return store.table<EndedSessionRecord>("ended-sessions");
}

export function rememberEnd(service: Service, sessionIds: readonly string[]): void {
  const endedAt = service.now();
  const ended = endedTable(service);
  ended.removeWhere((session) => session.endedAt <= endedAt - REMEMBERED_MS);
  for (const id of sessionIds) ended.put({ id: digest(id), endedAt });
}

/** When the account to which this session belonged was deleted; null for every other session. */
export function accountEndOf(service: Service, sessionId: string): number | null {
  return endedTable(service).get(digest(sessionId))?.endedAt ?? null;
}
