/**
 * What the service delivers becomes local messages: the items of this device's queue, and the messages of its history.
 * An item is acknowledged once it is dealt with, and only then may the service forget it.
 */
import * as v from "valibot";
import { AttachmentFormatError } from "../../../../contract/crypto/aes-gcm";
import { openEnvelope } from "../../../../contract/crypto/envelope";
import {
  parseMessagePayload,
  readMessagePayload,
  stripBotFields,
} from "../../../../contract/messages/message-payload";
import {
  QueueItem,
  QueueItemHeader,
  type ServerMessage,
} from "../../../../contract/messages/message-records";
import { integer, isJsonObject, record } from "../../../../contract/reading/record";
import { ApiError } from "../../api/api";
import { withDeliveredTo } from "../../messages/message-changes";
import { raised } from "../../state/state-changes";
import { SharedLoad } from "../connection/shared-load";
import { staysOnline } from "../connection/until-answered";
import { ensureConversation } from "../conversations";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { tellNews } from "../reading/news";
import { applyPayload, meetAgain } from "./apply-payload";
import { keepWaiting } from "./keep-waiting";
import { changeMessage, markSent } from "./message-status";
import { recordUndecryptable, recordUnsupported } from "./placeholders";

/** An item that fails so often, and not because of the network, will never succeed. */
const RECEIVE_FAILURE_LIMIT = 3;

const TRY_HELD_AFTER = 15_000;
const TRY_AGAIN_AFTER = 2000;

const failures = engineMemory(() => new Map<number, number>());

/** Answers the ids to acknowledge. */
async function receiveQueue(engine: Engine, items: readonly unknown[]): Promise<number[]> {
  const done: number[] = [];
  for (const raw of items) {
    const item = v.safeParse(QueueItem, raw);
    const id = item.success ? item.output.id : idOf(raw);
    if (id === null) continue;
    if (item.success ? await tryItem(engine, item.output) : await noteUnreadable(engine, raw)) done.push(id);
  }
  return done;
}

function idOf(raw: unknown): number | null {
  const read = v.safeParse(record({ id: integer }), raw);
  return read.success ? read.output.id : null;
}

async function tryItem(engine: Engine, item: QueueItem): Promise<boolean> {
  const counts = failures(engine);
  try {
    await handleItem(engine, item);
    counts.delete(item.id);
    return true;
  } catch (error) {
    if (error instanceof ApiError && isPassing(error)) return false;
    const count = (counts.get(item.id) ?? 0) + 1;
    counts.set(item.id, count);
    if (count < RECEIVE_FAILURE_LIMIT) return false;
    console.error("A delivered item couldn't be processed", error);
    await recordUndecryptable(engine, item, "couldn't be processed");
    counts.delete(item.id);
    return true;
  }
}

/** The service can't be asked now, which says nothing about the item. */
export function isPassing({ isTransient, isUnreachable, status }: ApiError): boolean {
  return isTransient || isUnreachable || status === 401;
}

async function handleItem(engine: Engine, item: QueueItem): Promise<void> {
  if (item.kind === "receipt") return await applyReceipt(engine, item);
  if (item.kind === "envelope") return await openItem(engine, item);
  if (item.payload.event) await ingest(engine, item.payload.event);
  else await recordUnsupported(engine, item, "malformed message");
}

async function applyReceipt(engine: Engine, item: QueueItem): Promise<void> {
  if (item.payload.status !== "delivered") return;
  await changeMessage(engine, item.messageId, (message) =>
    message.outgoing ? withDeliveredTo(message, item.senderUserId) : null,
  );
}

/** Opens a message that was sealed to this device. */
async function openItem(engine: Engine, item: QueueItem): Promise<void> {
  const { cls = "message", sentAt = 0, nonce, ciphertext, signature, enc, wrappedKey } = item.payload;
  const { messageId, conversationId, senderUserId, senderDeviceId } = item;
  const serverTs = item.payload.serverTs ?? item.createdAt;
  const stored = await engine.store.message(messageId);
  const mayReplace = stored?.kind === "undecryptable" && stored.senderUserId === senderUserId;
  if (cls === "message" && stored && !mayReplace) return;

  const sender = await engine.directory.senderKey(senderUserId, senderDeviceId, serverTs);
  if (sender.kind === "changed") return await holdItem(engine, item);
  if (sender.kind === "unknown") {
    return await recordUndecryptable(engine, item, "unknown or uncertified sender device");
  }
  if (!nonce || !ciphertext || !signature || !enc || !wrappedKey) {
    return await recordUndecryptable(engine, item, "malformed envelope");
  }
  const header = { messageId, conversationId, senderUserId, senderDeviceId, sentAt, cls };
  const envelope = { header, nonce, ciphertext, signature, enc, wrappedKey };
  const { deviceId, keys, userId } = engine.device;
  let text: string;
  try {
    text = await openEnvelope(envelope, sender.signingKey, deviceId, keys.encryption);
  } catch (error) {
    if (!(error instanceof AttachmentFormatError)) throw error;
    return await recordUndecryptable(engine, item, error.message);
  }
  const payload = parseMessagePayload(text);
  if (!payload) return await recordUnsupported(engine, item, "unreadable payload");
  await ensureConversation(engine, conversationId);
  const outgoing = senderUserId === userId;
  await applyPayload(engine, stripBotFields(payload), { item, cls, outgoing, serverTs, mayReplace });
}

/** Its sender's key has changed: on the disk, it waits for the user's word, and holds up nothing else. */
async function holdItem(engine: Engine, item: QueueItem): Promise<void> {
  await engine.store.hold(item);
  await keepWaiting(engine);
}

/** What can't be handled yet stays held. */
async function releaseHeld(engine: Engine): Promise<void> {
  const { store, live } = engine;
  const waiting = await store.held();
  if (waiting.length === 0) return;
  let hasFailed = false;
  for (const held of waiting) {
    if (live.aborted) return;
    const isDone = await tryItem(engine, held.item);
    hasFailed ||= !isDone;
    // While its sender's key isn't accepted, it is held anew.
    if (isDone && (await store.held()).includes(held)) await store.releaseHeld(held.queueId);
  }
  await keepWaiting(engine);
  await tellNews(engine);
  const own = holding(engine);
  clearTimeout(own.timer);
  if (hasFailed) own.timer = setTimeout(() => tryHeld(engine), TRY_HELD_AFTER);
}

const holding = engineMemory((engine) => ({
  releasing: new SharedLoad(() => releaseHeld(engine)),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

/** The service has forgotten these items: nobody but this device can still bring them. */
export async function tryHeld(engine: Engine): Promise<void> {
  if (!engine.live.aborted) await holding(engine).releasing.again();
}

const CHANGES_OF_COLLECTIONS = new Set(["text", "edit", "delete", "pin", "reaction", "vote", "poll_close"]);

/** Takes a message in as the service keeps it. What comes from the `history` is no news to anybody. */
export async function ingest(
  engine: Engine,
  message: ServerMessage,
  { history = false } = {},
): Promise<void> {
  const { id, conversationId, senderUserId, cls, serverTs, sentAt, mentionAll } = message;
  const item: QueueItem = {
    id: 0,
    kind: "message",
    conversationId,
    messageId: id,
    senderUserId,
    senderDeviceId: message.senderDeviceId ?? "",
    createdAt: serverTs,
    expiresAt: serverTs,
    payload: { cls, sentAt, serverTs, mentionAll },
  };
  const stored = await engine.store.message(id);
  const mayReplace = stored?.kind === "undecryptable";
  if (cls === "message" && stored && !mayReplace) {
    // Of an own message, the answer to its sending was lost, and it may count as failed here.
    const isFound = stored.serverTs === null && stored.senderUserId === senderUserId;
    if (isFound) await markSent(engine, id, serverTs, sentAt);
    else if (!history) await meetAgain(engine, stored);
    return;
  }
  const payload = readMessagePayload(message.payload);
  if (!payload) return await recordUnsupported(engine, item, "unreadable payload");
  await ensureConversation(engine, conversationId);
  const outgoing = senderUserId === engine.device.userId;
  const { deliveredTo } = message;
  await applyPayload(engine, payload, { item, cls, outgoing, serverTs, mayReplace, history, deliveredTo });
  if (!history && CHANGES_OF_COLLECTIONS.has(payload.type)) {
    engine.state.update((state) => {
      return { ...state, collectionRevs: raised(state.collectionRevs, conversationId) };
    });
  }
}

/** An item of a form that only newer versions know still shows that something was said. */
async function noteUnreadable(engine: Engine, raw: unknown): Promise<true> {
  const header = v.safeParse(QueueItemHeader, raw);
  const isControl = isJsonObject(raw) && isJsonObject(raw.payload) && raw.payload.cls === "control";
  if (header.success && header.output.kind !== "receipt" && !isControl) {
    const { kind, ...fields } = header.output;
    const item: QueueItem = { ...fields, kind: "envelope", payload: {} };
    await recordUnsupported(engine, item, `queue item kind ${kind.slice(0, 40)}`).catch((error) => {
      console.error("An unreadable item couldn't be noted", error);
    });
  }
  return true;
}

/** A batch is drawn in one go. Answers what couldn't be dealt with for now. */
async function receiveBatch(
  engine: Engine,
  items: readonly unknown[],
  backlog = false,
): Promise<readonly unknown[]> {
  const draw = engine.state.hold();
  const ids = await receiveQueue(engine, items).finally(draw);
  // The rest of the backlog may say that all of it has been read elsewhere.
  if (!backlog) await tellNews(engine);
  await acknowledge(engine, ids, backlog);
  return items.filter((raw) => {
    const id = idOf(raw);
    return id !== null && !ids.includes(id);
  });
}

async function acknowledge(engine: Engine, ids: readonly number[], backlog: boolean): Promise<void> {
  if (ids.length === 0 && !backlog) return;
  const isSent = engine.socket.send({ t: "ack", ids, backlog: backlog || undefined });
  if (isSent || ids.length === 0) return;
  // What stays unacknowledged comes again, which does no harm.
  await engine.api.call("POST", "/v1/queue/ack", { body: { ids } }).catch(() => {});
}

/** The service brings these again only after an absence, and until then nobody would see them. */
async function tryAgain(engine: Engine, items: readonly unknown[]): Promise<void> {
  let left = items;
  for (let wait = TRY_AGAIN_AFTER; left.length > 0; wait *= 2) {
    if (!(await staysOnline(engine, wait))) return;
    left = await receiveBatch(engine, left);
  }
}

export const RECEIVING: EngineArea = {
  refreshed: (engine) => void tryHeld(engine),
  frames: {
    queue: async (engine, { items, backlog }) => {
      const left = await receiveBatch(engine, items, backlog);
      void tryAgain(engine, left);
    },
    "queue.drained": tellNews,
    // Their key may be the trusted one again. What came meanwhile is held, and finds out.
    "devices.changed": (engine, { userId }) => {
      if (engine.state.get().identityAlerts.some((pin) => pin.userId === userId)) void tryHeld(engine);
    },
  },
};
