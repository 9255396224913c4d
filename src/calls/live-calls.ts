/** Calls on the account's live side. */
import type { EngineArea } from "../application/engine/engine";
import { callManager } from "./call-manager";
import { leaveOnUnload } from "./end-call";
import { callChanges } from "./going-calls";
import { restoreCallKeys } from "./keys/kept-call-key";
import { answerKeyRequest, receiveKey } from "./keys/key-exchange";
import { callEvent, catchUp } from "./ringing";

export const CALLS: EngineArea = {
  goLive(engine) {
    const { live } = engine;
    live.addEventListener("abort", () => callManager(engine).stop());
    // Tied to `live`, so the listener goes when the engine's live side ends.
    window.addEventListener("pagehide", () => leaveOnUnload(engine), { signal: live });
  },
  // Not awaited: restoring asks the service about each kept call in turn.
  refreshed: (engine) => void restoreCallKeys(engine),
  frames: {
    call: (engine, { event, call, extra }) => {
      // Noted before the event is handled, and even when the frame carries none, so that an answer
      // loadGoingCalls is still waiting for can't overwrite what this frame tells.
      callChanges(engine).note(call.id);
      if (event) callEvent(engine, event, call, extra);
    },
    // The frames behind it must not wait.
    "queue.drained": (engine) => void catchUp(engine),
  },
  controls: {
    call_invite: receiveKey,
    // Whoever asks will ask again.
    call_key_request: async (engine, control) => void answerKeyRequest(engine, control).catch(() => {}),
  },
};
