/** The course of a call: what it becomes when somebody comes or goes. Nothing here tells anybody. */
import type { CallParticipant, CallRecord } from "./records";

type NewCall = Pick<
  CallRecord,
  | "id"
  | "conversationId"
  | "conversationType"
  | "voiceRoom"
  | "createdBy"
  | "createdOn"
  | "video"
  | "createdAt"
  | "ringing"
  | "onlyFor"
>;

export function newCall(call: NewCall): CallRecord {
  return {
    ...call,
    state: call.voiceRoom ? "ACTIVE" : "RINGING",
    alertedAt: null,
    answeredAt: null,
    endedAt: null,
    endReason: null,
    participants: [],
    attended: [],
    hands: [],
  };
}

/** A person is there with one device: the last one with which they came. Who comes back finds their old place. */
export function entered(call: CallRecord, userId: string, deviceId: string, now: number): CallRecord {
  const known = call.participants.find((participant) => participant.deviceId === deviceId);
  const joined = { userId, deviceId, joinedAt: known?.joinedAt ?? now, absentSince: now };
  const place = call.participants.findIndex((participant) => participant.userId === userId);
  const participants = place < 0 ? [...call.participants, joined] : call.participants.with(place, joined);
  const isAnswer = participants.length > 1;
  return {
    ...withSeconds(call, elsewhere(call, userId, deviceId), now),
    state: isAnswer ? "ACTIVE" : call.state,
    answeredAt: call.answeredAt ?? (isAnswer ? now : null),
    participants,
    ringing: call.ringing.filter((id) => id !== userId),
  };
}

/** Where else the person is in this call. */
export function elsewhere(call: CallRecord, userId: string, deviceId: string): CallParticipant[] {
  return call.participants.filter((other) => other.userId === userId && other.deviceId !== deviceId);
}

export function left(call: CallRecord, deviceId: string, now: number): CallRecord {
  const leaving = call.participants.filter((participant) => participant.deviceId === deviceId);
  const userIds = leaving.map(({ userId }) => userId);
  return {
    ...withSeconds(call, leaving, now),
    participants: call.participants.filter((participant) => !leaving.includes(participant)),
    hands: call.hands.filter((id) => !userIds.includes(id)),
  };
}

/** Two people make a call between two; in all others whoever is left can wait for company. */
export function isOver({ conversationType, participants, answeredAt }: CallRecord): boolean {
  return participants.length < (conversationType === "DM" && answeredAt !== null ? 2 : 1);
}

export function ended(call: CallRecord, endReason: string, now: number): CallRecord {
  const over = withSeconds(call, call.participants, now);
  return { ...over, state: "ENDED", endedAt: now, endReason, participants: [], hands: [], ringing: [] };
}

function withSeconds(call: CallRecord, leaving: readonly CallParticipant[], now: number): CallRecord {
  const seconds = new Map(call.attended.map((attendance) => [attendance.userId, attendance.seconds]));
  for (const { userId, joinedAt } of leaving) {
    const stay = Math.max(0, Math.floor((now - joinedAt) / 1000));
    seconds.set(userId, (seconds.get(userId) ?? 0) + stay);
  }
  return { ...call, attended: [...seconds].map(([userId, stayed]) => ({ userId, seconds: stayed })) };
}
