/** Changes told to the others in a conversation, in order behind the messages that already wait. */
import { type SentPayload, serializeMessagePayload } from "../../../../contract/messages/message-payload";
import type { Engine } from "../engine";
import { queueRecord } from "./outbox";

export function enqueueControl(
  engine: Engine,
  conversationId: string,
  payload: SentPayload,
  audience?: "self",
): Promise<void> {
  return queueRecord(engine, {
    messageId: crypto.randomUUID(),
    conversationId,
    cls: "control",
    payloadJson: serializeMessagePayload(payload),
    createdAt: Date.now(),
    attempts: 0,
    nextAttemptAt: 0,
    lastError: null,
    audience,
    visible: false,
    held: false,
  });
}
