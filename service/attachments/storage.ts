/** How much of the files that the service holds belongs to a community. */
import { demandRoom } from "../org-limits";
import { channelsIn } from "../rights/org-members";
import type { ConversationRecord } from "../rights/records";
import type { Service } from "../service";
import { fileTables } from "./records";

export function storedIn(service: Service, orgId: string): { count: number; bytes: number } {
  const { filesIn } = fileTables(service);
  const stored = { count: 0, bytes: 0 };
  for (const { id: conversationId } of channelsIn(service, orgId)) {
    stored.count += filesIn.count({ conversationId });
    stored.bytes += filesIn.sum("size", { conversationId });
  }
  return stored;
}

/** People's own conversations have no limit of this kind. */
export function demandStorage(service: Service, { orgId }: ConversationRecord, size: number): void {
  if (orgId === null) return;
  demandRoom(service, orgId, "storage.bytes", { used: () => storedIn(service, orgId).bytes, more: size });
}
