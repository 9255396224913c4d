/** The microphone and speaker that the user has chosen for good. A call that goes on takes them at once. */
import type { Engine } from "../application/engine/engine";
import { updatePreferences } from "../application/preferences/prefs";
import { isTakingPart } from "./call-state";
import { SYSTEM_DEFAULT } from "./devices";
import { applyOutput, switchCallDevice } from "./own-media";

/** Null is the system's default. */
export type ChooseDevice = (engine: Engine, deviceId: string | null) => void;

export const chooseMicrophone: ChooseDevice = (engine, microphoneId) => {
  updatePreferences({ microphoneId });
  const state = engine.state.get();
  if (!isTakingPart(state) || state.call.listenOnly) return;
  void switchCallDevice(engine, "audioinput", microphoneId ?? SYSTEM_DEFAULT).then((isDone) => {
    if (!isDone) engine.notice("error", "Couldn't switch to that microphone.");
  });
};

export const chooseSpeaker: ChooseDevice = (engine, speakerId) => {
  updatePreferences({ speakerId });
  applyOutput(engine);
};
