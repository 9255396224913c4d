/**
 * What each device has yet to hear. An item stays until its device has acknowledged it; a device that comes back gets
 * what it missed page by page, and then what happens.
 */
import * as v from "valibot";
import { GROUP_LIMITS } from "../../contract/conversations/group-limits";
import { DAY_MS } from "../../contract/time/durations";
import type { DeviceRecord } from "../accounts/records";
import { signedInDevice } from "../accounts/sessions";
import { inPieces } from "../in-pieces";
import { hasBlocked } from "../people/block-records";
import { isDeafTo } from "../people/reach";
import { membershipOf } from "../rights/access";
import type { Routes } from "../router";
import type { Service } from "../service";
import { nextTurn } from "../turns";
import { AnswerSize } from "./messages/answer-size";
import { describeEvent, publicId } from "./messages/describe-event";
import { readersOf } from "./messages/readers";
import { concernsAll } from "./messages/seen-messages";
import type { EventRecord, QueueRecord } from "./records";
import { type ConversationTables, conversationTables } from "./tables";

const PAGE = 100;
const KEPT_MS = 30 * DAY_MS;
/** So much of what is too old goes at a time. */
const PIECE = 500;

const ids = v.pipe(v.array(v.pipe(v.number(), v.safeInteger())), v.maxLength(1000));
const ackFrame = v.object({ ids, backlog: v.optional(v.boolean(), false) });

/** A connected device: how far it has been sent its queue, and whether it hears at once of what comes next. */
interface ConnectedDevice {
  connections: number;
  sentUpTo: number;
  isLive: boolean;
  /** The next page of the backlog is being looked for. */
  isSending: boolean;
}

const connectedDevices = new WeakMap<Service, Map<string, ConnectedDevice>>();

function connectedDevicesOf(service: Service): Map<string, ConnectedDevice> {
  const known = connectedDevices.get(service) ?? new Map<string, ConnectedDevice>();
  connectedDevices.set(service, known);
  return known;
}

/**
 * Puts what somebody has sent into the queues of all devices of these people but the one that sent it. It belongs together
 * with the change that keeps it. What it answers is to be called afterwards, and tells those who are there.
 */
export function queueUp(service: Service, event: EventRecord, userIds: Iterable<string>): () => void {
  const receivers = readersOf(service, event, userIds);
  const deviceIds = devicesOf(service, receivers).filter((id) => id !== event.senderDeviceId);
  const item = { kind: "message", messageId: event.id, senderUserId: event.senderUserId } as const;
  const tellDevices = enqueue(service, deviceIds, item, event);
  return () => {
    tellDevices();
    for (const area of service.areas) area.hear?.(service, event, receivers);
  };
}

/** One that has never been seen may be nobody's. It finds in the history what was said before it comes. */
function devicesOf({ devices }: Service, userIds: Iterable<string>): string[] {
  const isThere = ({ revokedAt, lastSeenAt }: DeviceRecord) => revokedAt === null && lastSeenAt !== null;
  return [...userIds].flatMap((userId) =>
    devices.listBy("userId", userId).flatMap((device) => (isThere(device) ? [device.id] : [])),
  );
}

function enqueue(
  service: Service,
  deviceIds: readonly string[],
  item: Pick<QueueRecord, "kind" | "messageId" | "senderUserId">,
  event: EventRecord,
): () => void {
  if (deviceIds.length === 0) return () => {};
  const { queue } = conversationTables(service);
  const createdAt = service.now();
  const number = service.store.nextNumber("queue");
  for (const deviceId of deviceIds) {
    queue.put({ ...item, id: `${deviceId}:${number}`, deviceId, number, createdAt });
  }
  return () => tellConnected(service, deviceIds, describeItem({ ...item, number, createdAt }, event));
}

function tellConnected(
  service: Service,
  deviceIds: readonly string[],
  item: ReturnType<typeof describeItem>,
): void {
  const live = new Set<string | null>();
  for (const deviceId of deviceIds) {
    const device = connectedDevicesOf(service).get(deviceId);
    // The backlog is still on its way to the others, and brings this too.
    if (!device?.isLive) continue;
    device.sentUpTo = item.id;
    live.add(deviceId);
  }
  if (live.size > 0)
    service.realtime.send({ t: "queue", items: [item] }, ({ deviceId }) => live.has(deviceId));
}

export function queueRoutes(service: Service): Routes {
  const { realtime } = service;
  realtime.onOnline(({ deviceId }) => {
    const connections = (connectedDevicesOf(service).get(deviceId)?.connections ?? 0) + 1;
    const device = { connections, sentUpTo: 0, isLive: false, isSending: false };
    connectedDevicesOf(service).set(deviceId, device);
    void forgetOld(service);
    return sendBacklog(service, deviceId);
  });
  realtime.onOffline(({ deviceId }) => {
    const device = connectedDevicesOf(service).get(deviceId);
    // A broken connection may end long after the device has made another.
    if (device && --device.connections === 0) connectedDevicesOf(service).delete(deviceId);
  });
  realtime.on("ack", async ({ deviceId }, frame) => {
    const read = v.safeParse(ackFrame, frame);
    if (!read.success) return;
    await acknowledge(service, deviceId, read.output.ids);
    if (read.output.backlog) await sendBacklog(service, deviceId);
  });
  return {
    "POST /v1/queue/ack": async (call) => {
      const body = await call.json(v.object({ ids }));
      await acknowledge(service, signedInDevice(service, call).deviceId, body.ids);
      return { ok: true };
    },
  };
}

/**
 * What came while the device was away. Until the last page is out, nothing new overtakes it. Thousands of messages may be
 * gone before there is one to send, so others are served in between.
 */
async function sendBacklog(service: Service, deviceId: string): Promise<void> {
  const device = connectedDevicesOf(service).get(deviceId);
  if (!device || device.isSending) return;
  device.isSending = true;
  // The device may leave meanwhile, or come back and begin anew.
  const isThere = () => connectedDevicesOf(service).get(deviceId) === device;
  try {
    while (isThere() && !sendPage(service, deviceId, device)) await nextTurn();
  } finally {
    device.isSending = false;
  }
}

/** Gives whether something could be sent: a page, or that there is no other. */
function sendPage(service: Service, deviceId: string, device: ConnectedDevice): boolean {
  const tables = conversationTables(service);
  const userId = service.devices.get(deviceId)?.userId ?? "";
  const after = { number: device.sentUpTo };
  const records = tables.queueOf.list({ deviceId }, { after, limit: PAGE });
  const size = new AnswerSize();
  const items: object[] = [];
  const gone: QueueRecord[] = [];
  let sentUpTo = device.sentUpTo;
  for (const record of records) {
    const event = eventFor(service, tables, record, userId);
    const item = event && describeItem(record, event);
    if (item && !size.takes(item)) break;
    if (item) items.push(item);
    else gone.push(record);
    sentUpTo = record.number;
  }
  service.store.together(() => {
    for (const { id } of gone) tables.queue.remove(id);
  });
  device.sentUpTo = sentUpTo;
  if (items.length > 0) service.realtime.sendToDevice(deviceId, { t: "queue", items, backlog: true });
  else if (records.length > 0) return false;
  else {
    device.isLive = true;
    service.realtime.sendToDevice(deviceId, { t: "queue.drained" });
  }
  return true;
}

/** Null for what is gone by now, and for what the person isn't to see any more. */
function eventFor(
  service: Service,
  { conversations, messages, controls }: ConversationTables,
  { messageId, createdAt }: QueueRecord,
  userId: string,
): EventRecord | null {
  if (createdAt < service.now() - KEPT_MS) return null;
  const message = messages.get(messageId);
  const event = message?.deleted ? undefined : (message ?? controls.get(messageId));
  const member = event && membershipOf(service, event.conversationId, userId);
  if (!member) return null;
  // The thousands who were in a channel that is deleted leave it piece by piece.
  if (member.type === "CHANNEL" && !conversations.get(event.conversationId)) return null;
  // Between two people, what was said before a block stays.
  const isBlocked = member.type !== "DM" && isDeafTo(service, userId, event);
  return isBlocked && !concernsAll(event.payload) ? null : event;
}

function describeItem(
  { number, kind, senderUserId, createdAt }: Omit<QueueRecord, "id" | "deviceId" | "messageId">,
  event: EventRecord,
) {
  return {
    id: number,
    kind,
    conversationId: event.conversationId,
    messageId: publicId(event),
    senderUserId,
    senderDeviceId: event.senderDeviceId ?? "",
    createdAt,
    expiresAt: createdAt + KEPT_MS,
    payload: kind === "message" ? { event: describeEvent(event) } : { status: "delivered", at: createdAt },
  };
}

/** Mostly a page or less. More of them go page by page, so that nobody waits for it. */
async function acknowledge(service: Service, deviceId: string, numbers: readonly number[]): Promise<void> {
  acknowledgePage(service, deviceId, numbers.slice(0, PAGE));
  for (let place = PAGE; place < numbers.length; place += PAGE) {
    await nextTurn();
    acknowledgePage(service, deviceId, numbers.slice(place, place + PAGE));
  }
}

/** A device that has a message says so to whoever sent it. */
function acknowledgePage(service: Service, deviceId: string, numbers: readonly number[]): void {
  const { queue } = conversationTables(service);
  const userId = service.devices.get(deviceId)?.userId;
  const tellSenders = service.store.together(() =>
    numbers.flatMap((number) => {
      const record = queue.get(`${deviceId}:${number}`);
      if (!record) return [];
      queue.remove(record.id);
      return record.kind === "message" && userId ? confirmDelivery(service, record.messageId, userId) : [];
    }),
  );
  for (const tell of tellSenders) tell();
}

/** What it answers is to be called afterwards, and tells the sender. */
function confirmDelivery(service: Service, messageId: string, userId: string): (() => void)[] {
  const { conversations, membersOf, messages } = conversationTables(service);
  const message = messages.get(messageId);
  if (!message || message.senderUserId === userId || message.senderDeviceId === null) return [];
  if (hasBlocked(service, userId, message.senderUserId)) return [];
  const { conversationId } = message;
  const conversation = conversations.get(conversationId);
  // Whoever asks to write to somebody learns nothing of them until they accept.
  if (!conversation || conversation.request) return [];
  const isSmall =
    conversation.type !== "CHANNEL" && membersOf.count({ conversationId }) <= GROUP_LIMITS.withReceipts;
  const { deliveredTo } = message;
  if (isSmall ? deliveredTo.includes(userId) : deliveredTo.length > 0) return [];
  messages.update(messageId, { deliveredTo: [...deliveredTo, userId] });
  const receipt = { kind: "receipt", messageId, senderUserId: userId } as const;
  return [enqueue(service, devicesOf(service, [message.senderUserId]), receipt, message)];
}

/**
 * Controls only pass through, and what a device hasn't fetched by then it finds in the history. Whoever comes first has
 * this done for all, also for the devices that never come back.
 */
function forgetOld(service: Service): Promise<void> {
  const { controlsByAge, queueByAge } = conversationTables(service);
  return inPieces(service, "Removing what is too old", () => {
    const latest = service.now() - KEPT_MS;
    const controls = controlsByAge.removeSome({}, PIECE, { before: { serverTs: latest } });
    const items = queueByAge.removeSome({}, PIECE, { before: { createdAt: latest } });
    return controls + items > 0;
  });
}
