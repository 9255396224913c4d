/** Looks after calls each second: who rings too long, who hasn't come back, and who may not be there any more. */
import type { Service } from "../service";
import { currentRights } from "./admission";
import { leaveCall } from "./keeping";
import { identityOf, mediaOf } from "./media";
import { type CallParticipant, type CallRecord, callTables } from "./records";
import { stopRinging } from "./ringing";

/** A page that has lost its connection tries for 45 seconds to come back. */
const RETURNS_WITHIN_MS = 50_000;

export function lookAfterCalls(service: Service): void {
  const { live } = callTables(service);
  for (const { id } of live.filter(() => true)) {
    const call = live.get(id);
    if (call) stopRinging(service, call);
    for (const participant of call?.participants ?? []) lookAfter(service, id, participant);
  }
}

function lookAfter(service: Service, callId: string, participant: CallParticipant): void {
  const { live } = callTables(service);
  // Whoever was looked after before may have ended it.
  const call = live.get(callId);
  if (!call) return;
  const rights = currentRights(service, call.conversationId, participant);
  const media = mediaOf(service);
  const identity = identityOf(participant);
  const now = service.now();
  if (!rights) leaveCall(service, call, participant.deviceId, "removed");
  else if (media?.hears(callId, identity)) {
    media.setRights(callId, identity, rights);
    if (participant.absentSince !== null) live.put(withAbsence(call, participant, null));
  } else if (participant.absentSince === null) live.put(withAbsence(call, participant, now));
  else if (now - participant.absentSince > RETURNS_WITHIN_MS) {
    leaveCall(service, call, participant.deviceId, "lost");
  }
}

function withAbsence(
  call: CallRecord,
  { deviceId }: CallParticipant,
  absentSince: number | null,
): CallRecord {
  const participants = call.participants.map((participant) => {
    return participant.deviceId === deviceId ? { ...participant, absentSince } : participant;
  });
  return { ...call, participants };
}
