/** The sealed history as the service keeps it. */
import { removeLater } from "../leftovers";
import type { Service } from "../service";

export interface HistoryItemRecord {
  /** The user's and the tag. */
  id: string;
  userId: string;
  /** Stands for the message, as `conv` does for its conversation. */
  tag: string;
  conv: string;
  /** Grows with each item that the user's devices send. */
  seq: number;
  ts: number;
  /** Sealed, in base64. */
  body: string;
}

interface HistoryOwnerRecord {
  /** The user's. */
  id: string;
  lastSeq: number;
  /** Of all items together. */
  bytes: number;
}

export function historyTables({ store }: Service) {
  const items = store.largeTable<HistoryItemRecord>("historyItems");
  return {
    items,
    itemsOf: items.index("userId", "seq"),
    owners: store.largeTable<HistoryOwnerRecord>("historyOwners"),
  };
}

/** The numbers go on, so that nothing goes of what the new keys seal. */
export function forgetSealedHistory(service: Service, userId: string): void {
  const { itemsOf, owners } = historyTables(service);
  const owner = owners.get(userId);
  if (!owner) return;
  removeLater(service, itemsOf, { userId }, { before: { seq: owner.lastSeq + 1 } });
  owners.put({ ...owner, bytes: 0 });
}

export function forgetHistory(service: Service, userId: string): void {
  const { itemsOf, owners } = historyTables(service);
  removeLater(service, itemsOf, { userId });
  owners.remove(userId);
}
