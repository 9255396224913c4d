/** Raised hands and moderation, which only voice rooms have. */
import type { Engine } from "../application/engine/engine";
import { describeFailure, errorMessageOr } from "../application/readable-error";
import { type Moderation, postHand, postModeration } from "./call-api";
import { callManager } from "./call-manager";

/**
 * Nothing is sent outside a voice room or before the call has an id. The hands shown come from the
 * server's answer, so a failed request leaves them as they were and sets only a notice.
 */
export async function raiseHand(engine: Engine, raised: boolean): Promise<void> {
  const calls = callManager(engine);
  // Read before the request and checked after it, so that an answer which arrives once this turn
  // is aborted changes nothing.
  const { turn, call } = calls;
  if (!call.voiceRoom || !call.callId) return;
  try {
    const { hands } = await postHand(engine, call.callId, raised);
    if (!turn.aborted) calls.patch({ hands, notice: null });
  } catch (error) {
    const notice = errorMessageOr(error, "Your hand couldn't be changed. Try again.");
    if (!turn.aborted) calls.patch({ notice });
  }
}

/**
 * Success patches nothing here; only a failure shows, as a notice.
 */
export async function moderateCall(engine: Engine, userId: string, action: Moderation): Promise<void> {
  const calls = callManager(engine);
  const { turn, call } = calls;
  if (!call.voiceRoom || !call.canModerate || !call.callId) return;
  try {
    await postModeration(engine, call.callId, userId, action);
  } catch (error) {
    if (!turn.aborted) calls.patch({ notice: describeFailure(error) });
  }
}
