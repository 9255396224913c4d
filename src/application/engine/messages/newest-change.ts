/**
 * Changes to one thing may arrive out of order: with a page of the history that was read before them, or from another
 * device while this one's own change is still under way. The service's order decides what holds in the end, so a change
 * that a newer one has overtaken is left out.
 */
import { type MessagePayload, parseMessagePayload } from "../../../../contract/messages/message-payload";
import { bareEmoji } from "../../../../contract/text/emoji";
import { type Engine, engineMemory } from "../engine";
import type { OutboxRecord } from "./outbox-record";

interface Changed {
  /** The service's time of the newest change that has been made here. */
  serverTs: number;
  /** How many changes of this device's own the service hasn't answered yet. */
  underWay: number;
  /** Changes that have arrived meanwhile. Only the answer tells which came last. */
  arrived: readonly (() => void)[];
}

const memory = engineMemory(() => new Map<string, Changed>());

/** What a change replaces. Null for what is never taken back: a message stays deleted, and a poll closed. */
function placeOf({ type, target, emoji = "" }: MessagePayload, senderUserId: string): string | null {
  if (!target) return null;
  if (type === "pin") return `${target} pin`;
  if (type === "edit" || type === "vote") return `${target} ${type} ${senderUserId}`;
  return type === "reaction" ? `${target} ${bareEmoji(emoji)} ${senderUserId}` : null;
}

export function isOvertaken(
  engine: Engine,
  payload: MessagePayload,
  senderUserId: string,
  serverTs: number,
): boolean {
  const newest = memory(engine).get(placeOf(payload, senderUserId) ?? "");
  return newest !== undefined && newest.serverTs > serverTs;
}

/** Whether this device's own change holds for now. `meet` is called when the service has answered it. */
export function waitsForOwnChange(
  engine: Engine,
  payload: MessagePayload,
  senderUserId: string,
  meet: () => void,
): boolean {
  const place = placeOf(payload, senderUserId);
  const known = place && memory(engine).get(place);
  if (!known || known.underWay === 0) return false;
  remember(engine, place, { arrived: [...known.arrived, meet] });
  return true;
}

export function noteChange(
  engine: Engine,
  payload: MessagePayload,
  senderUserId: string,
  serverTs: number,
): void {
  const place = placeOf(payload, senderUserId);
  if (place) remember(engine, place, { serverTs });
}

/** From here on, this device's own change shows, whatever arrives. */
export function ownChangeBegins(engine: Engine, record: OutboxRecord): void {
  countOwn(engine, record, 1, 0);
}

/** Without a time, the service has refused the change. */
export function ownChangeEnds(engine: Engine, record: OutboxRecord, serverTs = 0): void {
  void engine.store.settleControl(record.messageId, serverTs);
  countOwn(engine, record, -1, serverTs);
}

function countOwn(engine: Engine, { cls, payloadJson }: OutboxRecord, more: 1 | -1, serverTs: number): void {
  const payload = cls === "control" ? parseMessagePayload(payloadJson) : null;
  const place = payload && placeOf(payload, engine.device.userId);
  if (!place) return;
  const { underWay: before = 0, arrived = [] } = memory(engine).get(place) ?? {};
  const underWay = Math.max(0, before + more);
  remember(engine, place, { serverTs, underWay, arrived: underWay > 0 ? arrived : [] });
  if (underWay === 0) for (const meet of arrived) meet();
}

function remember(engine: Engine, place: string, { serverTs = 0, ...given }: Partial<Changed>): void {
  const known = memory(engine).get(place) ?? { serverTs: 0, underWay: 0, arrived: [] };
  memory(engine).set(place, { ...known, ...given, serverTs: Math.max(known.serverTs, serverTs) });
}
