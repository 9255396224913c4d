/**
 * What each device has yet to hear. An item stays until its device has acknowledged it; a device that comes back gets
 * what it missed page by page, and then what happens.
 */
import * as v from "valibot";
import { signedInSession } from "../accounts/sessions";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeMessage, type MessageRecord, type QueueRecord } from "./records";
import { conversationTables } from "./tables";

const PAGE = 100;
const KEPT_MS = 30 * 24 * 60 * 60_000;

const ids = v.pipe(v.array(v.pipe(v.number(), v.integer())), v.maxLength(1000));
const ackFrame = v.object({ ids, backlog: v.optional(v.boolean(), false) });

/** Puts a message into the queues of all devices of these people but the one that sent it. */
export function deliver(service: Service, message: MessageRecord, userIds: readonly string[]): void {
  const meant = new Set(userIds);
  const devices = service.devices.filter(
    ({ id, userId, revokedAt }) => meant.has(userId) && revokedAt === null && id !== message.senderDeviceId,
  );
  enqueue(
    service,
    devices.map(({ id }) => id),
    { kind: "message", messageId: message.id, senderUserId: message.senderUserId },
  );
}

function enqueue(
  service: Service,
  deviceIds: readonly string[],
  item: Pick<QueueRecord, "kind" | "messageId" | "senderUserId">,
): void {
  const { queue } = conversationTables(service);
  const createdAt = service.now();
  const records = service.store.together(() =>
    deviceIds.map((deviceId) =>
      queue.put({ ...item, id: service.store.nextNumber("queue"), deviceId, createdAt }),
    ),
  );
  for (const record of records) sendLive(service, record);
}

/** How far each connected device has been sent its queue; nothing goes twice over one connection. */
const sentUpTo = new WeakMap<Service, Map<string, number>>();

function placesOf(service: Service): Map<string, number> {
  const known = sentUpTo.get(service) ?? new Map<string, number>();
  sentUpTo.set(service, known);
  return known;
}

export function queueRoutes(service: Service): Routes {
  const { realtime } = service;
  realtime.onOnline(({ deviceId }) => {
    if (deviceId === null) return;
    placesOf(service).set(deviceId, 0);
    forgetOld(service, deviceId);
    sendBacklog(service, deviceId);
  });
  realtime.onOffline(({ deviceId }) => {
    if (deviceId !== null) placesOf(service).delete(deviceId);
  });
  realtime.on("ack", ({ deviceId }, frame) => {
    const read = v.safeParse(ackFrame, frame);
    if (deviceId === null || !read.success) return;
    acknowledge(service, deviceId, read.output.ids);
    if (read.output.backlog) sendBacklog(service, deviceId);
  });
  return {
    "POST /v1/queue/ack": async (call) => {
      const body = await call.json(v.object({ ids }));
      const { identity } = signedInSession(service, call);
      if (identity.deviceId !== null) acknowledge(service, identity.deviceId, body.ids);
      return { ok: true };
    },
  };
}

/** What came while the device was away. Until the last page is out, nothing new overtakes it. */
function sendBacklog(service: Service, deviceId: string): void {
  const { queueOf } = conversationTables(service);
  const after = { id: placesOf(service).get(deviceId) ?? 0 };
  const records = queueOf.list({ deviceId }, { after, limit: PAGE });
  const last = records.at(-1);
  if (!last) {
    sendTo(service, deviceId, { t: "queue.drained" });
    return;
  }
  placesOf(service).set(deviceId, last.id);
  const items = records.flatMap((record) => describeItem(service, record) ?? []);
  sendTo(service, deviceId, { t: "queue", items, backlog: true });
}

function sendLive(service: Service, record: QueueRecord): void {
  const places = placesOf(service);
  const place = places.get(record.deviceId);
  if (place === undefined) return;
  // The backlog is still on its way, and brings this too.
  const { queueOf } = conversationTables(service);
  const [next] = queueOf.list({ deviceId: record.deviceId }, { after: { id: place }, limit: 1 });
  if (next?.id !== record.id) return;
  places.set(record.deviceId, record.id);
  const item = describeItem(service, record);
  if (item) sendTo(service, record.deviceId, { t: "queue", items: [item] });
}

function sendTo(service: Service, deviceId: string, frame: { t: string } & Record<string, unknown>): void {
  service.realtime.send(frame, (receiver) => receiver.deviceId === deviceId);
}

function describeItem(service: Service, record: QueueRecord) {
  const { messages } = conversationTables(service);
  const message = messages.get(record.messageId);
  if (!message) return null;
  const { id, kind, messageId, senderUserId, createdAt } = record;
  const event = kind === "message" ? describeMessage(message) : undefined;
  return {
    id,
    kind,
    conversationId: message.conversationId,
    messageId,
    senderUserId,
    senderDeviceId: message.senderDeviceId ?? "",
    createdAt,
    expiresAt: createdAt + KEPT_MS,
    payload: event ? { event } : { status: "delivered", at: createdAt },
  };
}

/** A device that has a message says so to whoever sent it, once for each person. */
function acknowledge(service: Service, deviceId: string, queueIds: readonly number[]): void {
  const { queue } = conversationTables(service);
  const userId = service.devices.get(deviceId)?.userId;
  const received = service.store.together(() =>
    queueIds.flatMap((id) => {
      const record = queue.get(id);
      if (record?.deviceId !== deviceId) return [];
      queue.remove(id);
      return [record];
    }),
  );
  for (const { kind, messageId } of received) {
    if (kind === "message" && userId) confirmDelivery(service, messageId, userId);
  }
}

function confirmDelivery(service: Service, messageId: string, userId: string): void {
  const { messages, deliveries } = conversationTables(service);
  const message = messages.get(messageId);
  if (message?.cls !== "message" || message.senderUserId === userId || message.senderDeviceId === null)
    return;
  const id = `${messageId}:${userId}`;
  if (deliveries.get(id)) return;
  deliveries.put({ id });
  const senders = service.devices.filter(
    ({ userId: owner, revokedAt }) => owner === message.senderUserId && revokedAt === null,
  );
  enqueue(
    service,
    senders.map((device) => device.id),
    { kind: "receipt", messageId, senderUserId: userId },
  );
}

function forgetOld(service: Service, deviceId: string): void {
  const { queue, queueOf } = conversationTables(service);
  const isOld = ({ createdAt }: QueueRecord) => createdAt < service.now() - KEPT_MS;
  for (const record of queueOf.list({ deviceId }, { limit: PAGE }))
    if (isOld(record)) queue.remove(record.id);
}
