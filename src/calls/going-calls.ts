/**
 * The calls that go on, as every list shows them. Places name only some of the people in them, and nobody who shares a
 * screen; after an absence the service is asked for all of it.
 */
import type { CallRecord } from "../../contract/conversations/call-records";
import { RecordChanges } from "../application/engine/connection/record-changes";
import { type Engine, engineMemory } from "../application/engine/engine";
import { applyCallRecord } from "../application/state/state-changes";
import { fetchActiveCalls, quitCall } from "./call-api";
import { callManager } from "./call-manager";

/** What the service has told of single calls: an answer that was on its way meanwhile is older. */
export const callChanges = engineMemory(() => new RecordChanges());

/** The user is in it with another device. */
export function isInElsewhere({ device }: Engine, { participants = [] }: CallRecord): boolean {
  const { userId, deviceId } = device;
  return participants.some((other) => other.userId === userId && other.deviceId !== deviceId);
}

/** Never fails: without an answer the lists stay as they are. */
export async function loadGoingCalls(engine: Engine): Promise<readonly CallRecord[]> {
  const began = performance.now();
  const wasFree = callManager(engine).isFree;
  const active = await fetchActiveCalls(engine).catch(() => []);
  if (engine.live.aborted) return [];
  const known = Object.values(engine.state.get().calls);
  const calls = callChanges(engine).newest(known, active, began);
  engine.state.update((state) => calls.reduce(applyCallRecord, state));
  if (wasFree) leaveForgotten(engine, calls);
  return calls;
}

/** This device was in it until the app ended all of a sudden. */
function leaveForgotten(engine: Engine, calls: readonly CallRecord[]): void {
  if (!callManager(engine).isFree) return;
  const { deviceId } = engine.device;
  for (const { id, participants = [] } of calls) {
    if (participants.some((participant) => participant.deviceId === deviceId)) {
      void quitCall(engine, id, "leave");
    }
  }
}
