/** Changes calls: keeps what they have become, tells people's pages, and lets the media follow. */
import { takePart } from "../people/contacts";
import { membershipOf } from "../rights/access";
import type { Service } from "../service";
import type { Caller } from "./caller";
import { elsewhere, ended, entered, isOver, left } from "./course";
import { identityOf, mediaOf } from "./media";
import { type CallParticipant, type CallRecord, callTables, liveCallIn } from "./records";
import { callFrame, tellAll } from "./telling";

/** Long enough for everybody to hear of the end, and to go by themselves. */
const FAREWELL_MS = 5000;

export function changeCall(service: Service, call: CallRecord): CallRecord {
  const kept = callTables(service).live.put(call);
  tellAll(service, kept, "updated");
  return kept;
}

/** With this device, which leaves whatever other call it was in. */
export function enterCall(service: Service, call: CallRecord, { userId, deviceId }: Caller): CallRecord {
  const { live } = callTables(service);
  const isIn = ({ participants }: CallRecord) => participants.some((other) => other.deviceId === deviceId);
  for (const other of live.filter((candidate) => candidate.id !== call.id && isIn(candidate))) {
    leaveCall(service, other, deviceId, "hangup");
  }
  const member = membershipOf(service, call.conversationId, userId);
  if (member) takePart(service, member);
  const replaced = elsewhere(call, userId, deviceId);
  const joined = changeCall(service, entered(call, userId, deviceId, service.now()));
  for (const participant of replaced) {
    tellEnd(service, joined, participant, "joined_elsewhere");
    mediaOf(service)?.remove(call.id, identityOf(participant));
  }
  return joined;
}

/** For one of them alone. */
function tellEnd(service: Service, call: CallRecord, { deviceId }: CallParticipant, endReason: string): void {
  service.realtime.sendToDevice(deviceId, callFrame(service, { ...call, endReason }, "ended"));
}

/** The call ends with the last one, and between two with the first. */
export function leaveCall(service: Service, call: CallRecord, deviceId: string, reason: string): void {
  const leaving = call.participants.find((participant) => participant.deviceId === deviceId);
  if (!leaving) return;
  const rest = left(call, deviceId, service.now());
  if (isOver(rest)) {
    // It is only they who may not stay.
    if (reason === "removed") tellEnd(service, call, leaving, reason);
    endCall(service, call, reason === "removed" ? "hangup" : reason);
  } else changeCall(service, rest);
  mediaOf(service)?.remove(call.id, identityOf(leaving));
}

export function endCall(service: Service, call: CallRecord, reason: string): void {
  const over = ended(call, reason, service.now());
  const { live, past } = callTables(service);
  service.store.together(() => {
    live.remove(call.id);
    // A voice room is always there, and nobody looks up who met in it.
    if (!call.voiceRoom) past.put(over);
  });
  tellAll(service, over, "ended");
  setTimeout(() => mediaOf(service)?.closeRoom(call.id), FAREWELL_MS).unref();
}

/** For a conversation that ends, with whatever is said there at that moment. */
export function forgetCalls(service: Service, conversationId: string): void {
  const { live, pastIn } = callTables(service);
  pastIn.removeAll({ conversationId });
  const call = liveCallIn(service, conversationId);
  if (!call) return;
  live.remove(call.id);
  mediaOf(service)?.closeRoom(call.id);
}

/** For an account that ends: the calls that it alone knew of. */
export function forgetCallsFor(service: Service, conversationId: string, userId: string): void {
  const { past, pastIn } = callTables(service);
  for (const { id, onlyFor } of pastIn.list({ conversationId })) if (onlyFor === userId) past.remove(id);
}

/** For an account that ends, whatever call it is in or has begun. */
export function leaveCalls(service: Service, userId: string): void {
  const { live } = callTables(service);
  for (const { id, participants } of live.filter(() => true)) {
    for (const participant of participants.filter((other) => other.userId === userId)) {
      const call = live.get(id);
      if (call) leaveCall(service, call, participant.deviceId, "removed");
    }
  }
}
