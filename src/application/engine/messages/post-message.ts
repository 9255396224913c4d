/** Hands one message, or one change, to the service. */
import * as v from "valibot";
import {
  readMessagePayload,
  type SentPayload,
  serializeMessagePayload,
} from "../../../../contract/messages/message-payload";
import { record } from "../../../../contract/reading/record";
import { ApiError } from "../../api/api";
import type { Engine } from "../engine";
import type { OutboxRecord } from "./outbox-record";

const TRY_AGAIN_AFTER = 1000;

const PostAnswer = record({
  messageId: v.string(),
  serverTs: v.number(),
  /** The service had it already: an earlier answer was lost. */
  duplicate: v.optional(v.boolean()),
});

type Post = Pick<OutboxRecord, "messageId" | "conversationId" | "cls" | "payloadJson"> & {
  sentAt: number;
};

/** Answers the service's time of the message. The audience "self" is this account's other devices. */
export async function postOutgoingMessage({ api }: Engine, post: Post, audience?: "self"): Promise<number> {
  const { messageId, conversationId, cls, payloadJson, sentAt } = post;
  const payload: unknown = JSON.parse(payloadJson);
  const mentionAll = cls === "message" && readMessagePayload(payload)?.mentionAll === true;
  const body = { conversationId, messageId, cls, sentAt, payload, mentionAll, audience };
  return (await api.json("POST", "/v2/messages", PostAnswer, { body })).serverTs;
}

/** Past the queue of what waits, for what is worth nothing later. It is tried twice. */
export async function sendControlNow(
  engine: Engine,
  conversationId: string,
  payload: SentPayload,
  audience?: "self",
): Promise<void> {
  const messageId = crypto.randomUUID();
  const payloadJson = serializeMessagePayload(payload);
  const post: Post = { messageId, conversationId, cls: "control", payloadJson, sentAt: Date.now() };
  try {
    await postOutgoingMessage(engine, post, audience);
  } catch (error) {
    if (!(error instanceof ApiError) || !error.isTransient) throw error;
    await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_AFTER));
    await postOutgoingMessage(engine, post, audience);
  }
}
