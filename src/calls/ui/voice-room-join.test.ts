/*
 * Checks how a person's rights and circumstances in a voice channel turn into an action, an
 * enabled or disabled button and the texts beside it. Each row gives only its differences from a
 * place without obstacles and from the plain answer to it, and both are merged before comparing.
 */
import { expect, test } from "vitest";
import { type VoiceRoomJoinState, type VoiceRoomPlace, voiceRoomJoinState } from "./voice-room-join";

/**
 * Nothing stands in the way here, so a row's result comes from the fields it changes.
 */
const FREE: VoiceRoomPlace = {
  inThisRoom: false,
  inAnotherCall: false,
  canConnect: true,
  canSpeak: true,
  callingProblem: null,
  archived: false,
};
const JOIN: VoiceRoomJoinState = { action: "join", joinEnabled: true, notice: null, why: null };
const CLOSED = "You can't join this voice channel.";

// The rows with two obstacles fix the order of reasons: a calling problem comes before the
// archive, and the archive before another call.
test.each<[Partial<VoiceRoomPlace>, Partial<VoiceRoomJoinState>]>([
  [{}, {}],
  [{ canSpeak: false }, { notice: "You can listen here, but not speak." }],
  [
    { inThisRoom: true, callingProblem: "Off" },
    { action: "open", joinEnabled: false },
  ],
  [
    { inAnotherCall: true, archived: true },
    { joinEnabled: false, why: "This channel is archived" },
  ],
  [{ inAnotherCall: true }, { joinEnabled: false, why: "You're already in a call" }],
  [
    { callingProblem: "Off", archived: true },
    { joinEnabled: false, why: "Off" },
  ],
  // Of several reasons, the one that can't be mended stands alone.
  [
    { canConnect: false, canSpeak: false, inAnotherCall: true, callingProblem: "Off" },
    { joinEnabled: false, notice: CLOSED },
  ],
])("%j: %j", (given, expected) => {
  // toEqual compares the whole merged result, so a field that a row leaves out must still have its
  // value from JOIN.
  expect(voiceRoomJoinState({ ...FREE, ...given })).toEqual({ ...JOIN, ...expected });
});
