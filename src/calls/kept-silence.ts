/**
 * What was off when this device was last in a call, for whoever comes back after anything but their own goodbye: however
 * they come in, nobody hears or sees them who didn't before. It outlives the page, but not the window.
 */
import * as v from "valibot";
import type { CallState } from "./call-state";

const Silence = v.object({ muted: v.boolean(), deafened: v.boolean(), cameraOff: v.boolean() });
type Silence = v.InferOutput<typeof Silence>;

const Stored = v.pipe(v.string(), v.parseJson(), Silence);

type Place = Pick<CallState, "callId" | "conversationId" | "voiceRoom">;

/** A voice room that was empty for a moment has another call. */
const keyOf = ({ callId, conversationId, voiceRoom }: Place) =>
  `vantro.silence.${voiceRoom ? conversationId : callId}`;

export function keepSilence(place: Place, silence: Silence): void {
  try {
    sessionStorage.setItem(keyOf(place), JSON.stringify(silence));
  } catch {
    // Without session storage they come back as they would into any other call.
  }
}

export function keptSilence(place: Place): Silence | null {
  try {
    return v.parse(Stored, sessionStorage.getItem(keyOf(place)));
  } catch {
    return null;
  }
}

export function forgetSilence(place: Place): void {
  try {
    sessionStorage.removeItem(keyOf(place));
  } catch {
    // Without session storage there is none.
  }
}
