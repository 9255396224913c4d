/** Messages and controls in the form in which every client reads them. */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import type { EventRecord, MessageRecord } from "../records";

const IMPORTED_FOR = "@";

/** Several people may bring the same message from an older client: each has a copy of their own. */
export function ownCopyId(id: string, userId: string): string {
  return id + IMPORTED_FOR + userId;
}

export function publicId({ id }: Pick<EventRecord, "id">): string {
  return id.split(IMPORTED_FOR, 1)[0] ?? id;
}

/** The client refuses a message that names more. */
export const MOST_NAMED = 500;

function describePayload({ payload, calledByRole }: EventRecord): MessagePayload {
  if (!calledByRole?.length) return payload;
  const called = new Set([...(payload.mentions ?? []), ...calledByRole]);
  return { ...payload, mentions: [...called].slice(0, MOST_NAMED) };
}

export function describeEvent(event: EventRecord) {
  const { conversationId, senderUserId, senderDeviceId, cls, sentAt, serverTs } = event;
  const { mentionAll, importedBy } = event;
  return {
    id: publicId(event),
    conversationId,
    senderUserId,
    senderDeviceId,
    cls,
    payload: describePayload(event),
    sentAt,
    serverTs,
    mentionAll,
    importedBy,
  };
}

/** Whose devices have it, its sender is told with it: the receipts came only once. */
export function describeMessage(message: MessageRecord, readerId: string) {
  const { senderUserId, deliveredTo } = message;
  const isOwn = senderUserId === readerId && deliveredTo.length > 0;
  return { ...describeEvent(message), deliveredTo: isOwn ? deliveredTo : undefined };
}
