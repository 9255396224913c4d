/** The way into a call's media, for the first time or again. */
import type { CallJoin } from "../../contract/conversations/call-records";
import { getPreferences } from "../application/preferences/prefs";
import { presentMicrophone } from "../application/present-microphone";
import { quitCall, tellService } from "./call-api";
import { CALL_ERROR_TEXTS, CallFailedError } from "./call-errors";
import type { CallManager } from "./call-manager";
import type { CallSession, DeviceIssues } from "./call-session";
import { deriveCallVerification } from "./keys/call-verification";
import { awaitPeer, refreshCall, settledPhase } from "./live-session";
import { allowedShareQualities } from "./share-quality";

/**
 * With the service's answer this device is in the call, and the others see it there. Whoever has given up meanwhile is
 * taken out again.
 */
export async function enterCall(
  { turn, engine }: CallManager,
  request: Promise<CallJoin>,
  wayOut: (join: CallJoin) => "leave" | "end" = () => "leave",
): Promise<CallJoin> {
  const join = await request;
  if (turn.aborted) void quitCall(engine, join.call.id, wayOut(join));
  turn.throwIfAborted();
  return join;
}

export async function prepareDevices(
  calls: CallManager,
  session: CallSession,
  camera: boolean,
): Promise<DeviceIssues> {
  const { turn, call } = calls;
  const preferences = getPreferences();
  const microphoneId = await presentMicrophone(preferences.microphoneId);
  turn.throwIfAborted();
  calls.patch({ askingPermission: true });
  const devices = await session.prepare(
    { microphone: !call.listenOnly, camera },
    { ...preferences, microphoneId },
  );
  turn.throwIfAborted();
  calls.patch({ askingPermission: false, devices });
  return devices;
}

export async function connectCall(
  calls: CallManager,
  session: CallSession,
  { call, media }: CallJoin,
  key: string,
): Promise<void> {
  const { turn } = calls;
  const verification = await deriveCallVerification(key, call.id);
  turn.throwIfAborted();
  const shareQualities = allowedShareQualities(media.limits?.screen);
  calls.patch({ verification, shareQualities, hands: call.hands });
  applySilence(calls);
  await connectSession(calls, session, media, key).catch((error) => {
    throw new CallFailedError(CALL_ERROR_TEXTS.forConnect(error));
  });
}

/** Turns nothing on: the user may have turned it off while the call began. */
function applySilence(calls: CallManager): void {
  const { joinDeafened, joinMuted, pushToTalk, pttKey } = getPreferences();
  const { call, wasMicrophoneOn } = calls;
  const silence = calls.silenceIn(call);
  const isMuted = joinMuted || (pushToTalk && pttKey !== null) || silence?.muted;
  const deafened = call.deafened || joinDeafened || silence?.deafened === true;
  const speaks = !isMuted && (call.deafened ? wasMicrophoneOn : call.micOn);
  calls.wasMicrophoneOn = speaks;
  calls.patch({ deafened, micOn: speaks && !deafened });
}

const SHARE_LOST =
  "The connection was lost for a moment, and your screen isn't shared any more. Share it again.";

/** What the user has turned off stays off: not a moment of it is sent. */
export async function connectSession(
  calls: CallManager,
  session: CallSession,
  media: CallJoin["media"],
  key: string,
): Promise<void> {
  const { turn, call, engine } = calls;
  calls.patch({ security: "verifying", media: "none" });
  session.setDeafened(call.deafened);
  setOutput(session);
  session.watchShare(call.watching);
  if (!call.micOn) await session.setMicrophone(false);
  if (!call.cameraOn) await session.setCamera(false);
  await session.connect(media, key);
  turn.throwIfAborted();

  if (call.callId) void tellService(engine, call.callId, "connected");
  const { connectedAt, isGroup, mediaEpoch } = calls.call;
  const hasCompany = isGroup || session.remoteCount() > 0;
  calls.patch({ connectedAt: connectedAt ?? (hasCompany ? Date.now() : null) });
  calls.patch({
    phase: settledPhase(calls),
    mediaEpoch: mediaEpoch + 1,
    // No screen is shared over a new connection.
    shareQuality: null,
    shareAudio: false,
    shareStats: null,
  });
  if (call.screenSharing) calls.patch({ notice: SHARE_LOST });
  refreshCall(calls);
  awaitPeer(calls);
}

export function setOutput(session: CallSession): void {
  const { speakerId, outputVolume } = getPreferences();
  session.setOutput({ speakerId, volume: outputVolume });
}
