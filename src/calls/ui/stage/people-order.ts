import type { CallParticipant, CallState } from "../../call-state";

/** Everybody once, also with two devices; raised hands first, in the order in which they went up. */
export function orderParticipantsByHand({
  participants,
  hands,
}: Pick<CallState, "participants" | "hands">): CallParticipant[] {
  const people = new Map<string, CallParticipant>();
  for (const participant of participants) {
    if (participant.isLocal || !people.has(participant.userId)) people.set(participant.userId, participant);
  }
  const place = ({ userId }: CallParticipant) => {
    const at = hands.indexOf(userId);
    return at < 0 ? hands.length : at;
  };
  return [...people.values()].sort((one, other) => place(one) - place(other));
}
