/**
 * A change shows before the service has taken it. When the service refuses it, its message is shown as the service has
 * it, with what else the user has changed meanwhile.
 */
import * as v from "valibot";
import { parseMessagePayload } from "../../../../contract/messages/message-payload";
import { MessagePage } from "../../../../contract/messages/message-records";
import { record } from "../../../../contract/reading/record";
import { ApiError } from "../../api/api";
import { path } from "../../api/path";
import { postingErrorText } from "../../messages/posting-rules";
import { errorMessageOr } from "../../readable-error";
import type { Engine, EngineArea } from "../engine";
import { refreshPreview } from "../reading/conversation-summaries";
import { ingestPage } from "./history";
import { showChange } from "./message-status";
import { tellNotChanged } from "./not-sent";
import type { OutboxRecord } from "./outbox-record";
import { isPassing } from "./receive";

const REFUSED = new Map([
  ["edit", "Your edit wasn't saved."],
  ["delete", "The message couldn't be deleted."],
  ["reaction", "Your reaction wasn't taken."],
  ["pin", "The pin couldn't be changed."],
  ["vote", "Your vote didn't count."],
  ["poll_close", "The poll couldn't be closed."],
]);

/** What makes a change refused may be what no device would read. */
const Change = v.pipe(
  v.string(),
  v.parseJson(),
  record({ type: v.string(), target: v.optional(v.string()) }),
);

/** Fails when the service can't be asked now, and then changes nothing. */
async function takeBack(engine: Engine, change: OutboxRecord, refusal: unknown): Promise<void> {
  const { conversationId, messageId } = change;
  const { type, target } = v.parse(Change, change.payloadJson);
  const shown = target ? await engine.store.message(target) : null;
  const tell = () => {
    const reason = postingErrorText(refusal, Date.now()) ?? errorMessageOr(refusal, "Try again.");
    const place = { conversationId, threadRootId: shown?.threadRootId ?? null, messageId: target ?? null };
    tellNotChanged(engine, place, `${REFUSED.get(type)} ${reason}`);
  };
  // Since its last start, the device may not have had the message. Words were written for it all the same.
  if (!shown && type === "edit") return tell();
  // What was never sent is only this device's own.
  const page = shown && shown.serverTs !== null ? await servedCopy(engine, conversationId, shown.id) : null;
  if (!page || !shown) return;
  for (const other of await engine.store.outbox()) {
    if (other.messageId !== messageId) await holdOwnChange(engine, other, shown.id);
  }
  await engine.store.removeMessage(shown.id);
  await ingestPage(engine, page.messages, page.changes);
  const served = await engine.store.message(shown.id);
  if (served) showChange(engine, served);
  await refreshPreview(engine, conversationId);
  tell();
}

/** Null when the service doesn't have the message any more. */
async function servedCopy({ api }: Engine, conversationId: string, id: string): Promise<MessagePage | null> {
  const place = path`/v2/conversations/${conversationId}/messages?around=${id}&limit=${1}`;
  try {
    return await api.json("GET", place, MessagePage);
  } catch (error) {
    if (error instanceof ApiError && !isPassing(error)) return null;
    throw error;
  }
}

/** The user has seen their change, so it shows again when its message comes. */
export async function holdOwnChange(engine: Engine, change: OutboxRecord, ofMessage?: string): Promise<void> {
  const { cls, messageId: id, conversationId, payloadJson, createdAt } = change;
  const target = cls === "control" ? parseMessagePayload(payloadJson)?.target : undefined;
  if (!target || (ofMessage !== undefined && target !== ofMessage)) return;
  const times = { serverTs: createdAt, receivedAt: createdAt, isUnsent: true };
  const senderUserId = engine.device.userId;
  await engine.store.holdControl({ id, conversationId, target, senderUserId, payloadJson, ...times });
}

export const REFUSED_CHANGES: EngineArea = { refused: takeBack };
