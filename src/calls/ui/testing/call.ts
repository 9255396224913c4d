/** A call as the screens find it in the state. */
import { type CallParticipant, type CallState, IDLE_CALL_STATE } from "../../call-state";

/**
 * The given fields are spread last and win over the defaults. The merge is shallow: a given
 * verification replaces emoji and digits together.
 */
export function makeCallState(given: Partial<CallState> = {}): CallState {
  const verification = { emoji: ["🦊", "🍋", "🚲", "🌙"], digits: "482 913" };
  return { ...IDLE_CALL_STATE, phase: "connected", callId: "call", title: "Anna", verification, ...given };
}

/**
 * Derives identity and name from the user id, so "anna" becomes "anna.phone" and "anna" unless
 * given otherwise.
 */
export function makeParticipant(userId: string, given: Partial<CallParticipant> = {}): CallParticipant {
  return {
    identity: `${userId}.phone`,
    userId,
    name: userId,
    isLocal: false,
    speaking: false,
    micOn: true,
    cameraOn: false,
    screenOn: false,
    connectionWeak: false,
    e2eeProblem: false,
    mirrored: false,
    ...given,
  };
}
