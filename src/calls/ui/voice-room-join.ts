/** What one can do in a voice channel, and why not. */

export interface VoiceRoomPlace {
  /** The user's call is the one of this room. */
  inThisRoom: boolean;
  inAnotherCall: boolean;
  canConnect: boolean;
  canSpeak: boolean;
  /** Why nobody can call from here at all. */
  callingProblem: string | null;
  archived: boolean;
}

export interface VoiceRoomJoinState {
  action: "open" | "join";
  joinEnabled: boolean;
  notice: string | null;
  /** Stands beside the button that can't be pressed. */
  why: string | null;
}

export function voiceRoomJoinState(place: VoiceRoomPlace): VoiceRoomJoinState {
  const { inThisRoom, canConnect } = place;
  const notice = rightsNotice(place);
  if (inThisRoom) return { action: "open", joinEnabled: false, notice, why: null };
  const why = canConnect ? hindrance(place) : null;
  return { action: "join", joinEnabled: canConnect && why === null, notice, why };
}

function rightsNotice({ canConnect, canSpeak }: VoiceRoomPlace): string | null {
  if (!canConnect) return "You can't join this voice channel.";
  return canSpeak ? null : "You can listen here, but not speak.";
}

function hindrance({ callingProblem, archived, inAnotherCall }: VoiceRoomPlace): string | null {
  if (callingProblem) return callingProblem;
  if (archived) return "This channel is archived";
  return inAnotherCall ? "You're already in a call" : null;
}
