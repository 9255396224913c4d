import type { CallParticipant, CallState } from "../../call-state";

/**
 * Beside a shared screen there may be room for some of the people only: for oneself, and for whoever speaks. They take the
 * place of somebody silent, and everybody else stays where they are.
 */
export function seatPeople(
  seated: readonly string[],
  participants: readonly Pick<CallParticipant, "identity" | "isLocal" | "speaking">[],
  seats: number,
): string[] {
  const own = participants.filter(({ isLocal }) => isLocal).map(({ identity }) => identity);
  const placeOf = ({ identity }: { identity: string }) => {
    const place = seated.indexOf(identity);
    return place < 0 ? seated.length : place;
  };
  const others = participants
    .filter(({ isLocal }) => !isLocal)
    .sort((one, other) => placeOf(one) - placeOf(other));
  const shown = Math.max(0, seats - own.length);
  for (const speaker of others.slice(shown).filter(({ speaking }) => speaking)) {
    const silent = others.findLastIndex(({ speaking }, place) => place < shown && !speaking);
    const [replaced] = silent < 0 ? [] : others.splice(silent, 1, speaker);
    if (replaced) others[others.lastIndexOf(speaker)] = replaced;
  }
  const row = others.map(({ identity }) => identity);
  return [...row.slice(0, shown), ...own, ...row.slice(shown)];
}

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
