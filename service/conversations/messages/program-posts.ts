/** What programs say: under a sender of their own, and from no device. Whoever calls this has checked that they may. */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import type { ConversationRecord } from "../../rights/records";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import { audienceOf } from "../audience";
import { queueUp } from "../queue";
import type { EventRecord, MessageRecord } from "../records";
import { nextTime } from "../tables";
import { calledByRole } from "./called-roles";
import { applyChange } from "./changes";
import { keepControl, keepMessage } from "./keep-message";

interface Post {
  id?: string;
  payload: MessagePayload;
  /** Whose words these are, or who has asked for them. */
  saidFor?: string;
  /** What is kept together with the message, or not at all. */
  along?: (message: MessageRecord) => void;
}

export function postAs(
  service: Service,
  conversation: ConversationRecord,
  senderId: string,
  { id = newId("msg"), payload, saidFor, along }: Post,
): MessageRecord {
  const { message, tellOthers } = service.store.together(() => {
    const event = eventOf(service, conversation, senderId, { id, payload, saidFor });
    const made: MessageRecord = { ...event, cls: "message", deleted: false, deliveredTo: [] };
    keepMessage(service, made);
    along?.(made);
    return { message: made, tellOthers: queueForAll(service, conversation, made) };
  });
  service.store.afterwards(tellOthers);
  return message;
}

/** The payload names the message. */
export function changeAs(
  service: Service,
  conversation: ConversationRecord,
  senderId: string,
  target: MessageRecord,
  { payload, along }: Omit<Post, "id" | "saidFor">,
): void {
  const tellOthers = service.store.together(() => {
    const { saidFor } = target;
    const event = eventOf(service, conversation, senderId, { id: newId("msg"), payload, saidFor });
    keepControl(service, event);
    applyChange(service, event, target);
    along?.(target);
    return queueForAll(service, conversation, event);
  });
  service.store.afterwards(tellOthers);
}

function queueForAll(service: Service, conversation: ConversationRecord, event: EventRecord): () => void {
  return queueUp(service, event, audienceOf(service, conversation, event).userIds);
}

function eventOf(
  service: Service,
  conversation: ConversationRecord,
  senderUserId: string,
  { id, payload, saidFor }: Pick<EventRecord, "id" | "payload" | "saidFor">,
): EventRecord {
  return {
    id,
    conversationId: conversation.id,
    senderUserId,
    saidFor,
    senderDeviceId: null,
    cls: payload.type === "text" ? "message" : "control",
    payload,
    sentAt: service.now(),
    serverTs: nextTime(service, conversation.id),
    mentionAll: false,
    calledByRole: calledByRole(service, conversation, { senderUserId, payload }),
    importedBy: null,
    onlyFor: null,
  };
}
