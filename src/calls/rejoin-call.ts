/** What becomes of a call whose media connection is lost. */
import { ApiError } from "../application/api/api";
import { fetchCall, postJoin } from "./call-api";
import { type CallManager, pause } from "./call-manager";
import { connectSession, enterCall, prepareDevices } from "./connect-call";
import { finishCall } from "./end-call";
import { isInElsewhere } from "./going-calls";
import { openSession } from "./live-session";

/** After that the others see this device leave. */
const REJOIN_WINDOW_MS = 45_000;
const LOOK_EVERY_MS = 1000;
const WAITS_MS = [1000, 2000, 4000];
const LATER_WAITS_MS = 6000;

/** In the media server's words; none stands for a connection that just broke off. */
const PASSING_REASONS: readonly (string | null)[] = [
  null,
  "UNKNOWN_REASON",
  "SIGNAL_CLOSE",
  "CONNECTION_TIMEOUT",
  "MEDIA_FAILURE",
  "STATE_MISMATCH",
  "JOIN_FAILURE",
  "SERVER_SHUTDOWN",
  "MIGRATION",
];

/**
 * For as long as the call lasts. Nothing runs while the computer sleeps, and the media library looks for a lost connection
 * by itself at first: whichever it was, nobody is heard or seen again without being asked.
 */
export function watchPresence(calls: CallManager): void {
  const look = setInterval(() => {
    if (isAwayTooLong(calls)) finishCall(calls, "lost", { tell: true });
    else if (calls.call.phase !== "reconnecting") calls.lastThere = Date.now();
  }, LOOK_EVERY_MS);
  calls.turn.addEventListener("abort", () => clearInterval(look), { once: true });
}

function isAwayTooLong({ lastThere }: CallManager): boolean {
  return Date.now() - lastThere > REJOIN_WINDOW_MS;
}

export function connectionLost(calls: CallManager, reason: string | null): void {
  if (calls.isFree || calls.isRejoining) return;
  if (isAwayTooLong(calls)) finishCall(calls, "lost", { tell: true });
  else if (PASSING_REASONS.includes(reason)) void rejoinCall(calls);
  else if (reason === "PARTICIPANT_REMOVED") finishCall(calls, "removed");
  else finishCall(calls, "disconnected", { tell: true });
}

async function rejoinCall(calls: CallManager): Promise<void> {
  const { turn } = calls;
  const { callId } = calls.call;
  const key = callId && calls.keys.get(callId)?.key;
  if (!callId || !key) {
    finishCall(calls, "disconnected", { tell: true });
    return;
  }
  calls.isRejoining = true;
  calls.cancel("peer");
  calls.patch({ phase: "reconnecting", latencyMs: null, peerReconnecting: false });
  calls.dropSession();
  try {
    for (let attempt = 0; ; attempt++) {
      await pause(WAITS_MS[attempt] ?? LATER_WAITS_MS, turn);
      if (isAwayTooLong(calls)) return finishCall(calls, "lost", { tell: true });
      if (await tryToRejoin(calls, callId, key)) {
        calls.isRejoining = false;
        return;
      }
    }
  } catch (error) {
    if (turn.aborted) return;
    console.error("A call couldn't be joined again", error);
    finishCall(calls, "lost", { tell: true });
  }
}

/** Fails only when the call is over. */
async function tryToRejoin(calls: CallManager, callId: string, key: string): Promise<boolean> {
  const { turn, engine } = calls;
  try {
    const call = await fetchCall(engine, callId);
    // Nobody told this device while it was away, and it would take the call from the other one.
    if (call && isInElsewhere(engine, call) && !turn.aborted) finishCall(calls, "joined_elsewhere");
    turn.throwIfAborted();
    const { media } = await enterCall(calls, postJoin(engine, callId));
    const session = openSession(calls, (reason) => connectionLost(calls, reason));
    await prepareDevices(calls, session, calls.call.cameraOn);
    await connectSession(calls, session, media, key);
    return true;
  } catch (error) {
    turn.throwIfAborted();
    if (error instanceof ApiError && (error.status === 404 || error.status === 410)) {
      const call = await fetchCall(engine, callId).catch(() => null);
      turn.throwIfAborted();
      finishCall(calls, call?.endReason ?? "ended");
      turn.throwIfAborted();
    }
    calls.dropSession();
    return false;
  }
}
