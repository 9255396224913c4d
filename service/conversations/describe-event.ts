/** Messages and controls in the form in which every client reads them. */
import type { EventRecord } from "./records";

const IMPORTED_FOR = "@";

/** Several people may bring the same message from an older client: each has a copy of their own. */
export function ownCopyId(id: string, userId: string): string {
  return id + IMPORTED_FOR + userId;
}

export function publicId({ id }: Pick<EventRecord, "id">): string {
  return id.split(IMPORTED_FOR, 1)[0] ?? id;
}

export function describeEvent(event: EventRecord) {
  const { conversationId, senderUserId, senderDeviceId, cls, payload, sentAt, serverTs } = event;
  const { mentionAll, importedBy } = event;
  return {
    id: publicId(event),
    conversationId,
    senderUserId,
    senderDeviceId,
    cls,
    payload,
    sentAt,
    serverTs,
    mentionAll,
    importedBy,
  };
}
