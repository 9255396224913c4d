/** What the user does with their own microphone, camera and speakers during a call. */
import type { Engine } from "../application/engine/engine";
import { getPreferences } from "../application/preferences/prefs";
import { DeviceError } from "./call-errors";
import { type CallManager, callManager } from "./call-manager";
import { setOutput } from "./connect-call";
import { refreshCall } from "./live-session";

/** Who turns the microphone on wants to hear the others, too. */
export function toggleMicrophone(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  return inTurn(calls, async () => {
    const { listenOnly, silenced, micOn, devices, deafened } = calls.call;
    if (listenOnly || silenced) return;
    const on = !micOn || devices.microphone !== null;
    if (on && deafened) applyDeafened(calls, false);
    await switchDevice(calls, "microphone", on);
  });
}

export function toggleCamera(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  return inTurn(calls, () => {
    const { cameraOn, devices } = calls.call;
    return switchDevice(calls, "camera", !cameraOn || devices.camera !== null);
  });
}

/** Turns all sound off, the own microphone with it, or everything on again. */
export function toggleDeafen(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  return inTurn(calls, async () => {
    const { deafened, micOn, listenOnly, silenced } = calls.call;
    applyDeafened(calls, !deafened);
    if (!deafened) calls.wasMicrophoneOn = micOn;
    const on = deafened && calls.wasMicrophoneOn;
    if (!listenOnly && !silenced && on !== micOn) await switchDevice(calls, "microphone", on);
  });
}

/** The key to talk is held or let go. */
export function pushToTalk(engine: Engine, isDown: boolean): Promise<void> {
  const calls = callManager(engine);
  return inTurn(calls, async () => {
    const { pushToTalk: isOn, pttKey } = getPreferences();
    const { listenOnly, silenced, deafened, micOn } = calls.call;
    if (!isOn || !pttKey || listenOnly || silenced) return;
    // With the sound comes back what the key says by then.
    if (deafened) calls.wasMicrophoneOn = isDown;
    else if (micOn !== isDown) await switchDevice(calls, "microphone", isDown);
  });
}

export function setMicrophone(calls: CallManager, on: boolean): Promise<void> {
  return inTurn(calls, () => switchDevice(calls, "microphone", on));
}

/**
 * Each change looks at what the one before has led to. While a lost connection is sought again there is no session, and
 * the next one begins as the user wants it by then.
 */
function inTurn(calls: CallManager, change: () => Promise<void>): Promise<void> {
  return calls.deviceChanges.run("devices", async () => {
    if (calls.session || calls.isRejoining) await change();
  });
}

function applyDeafened(calls: CallManager, deafened: boolean): void {
  calls.session?.setDeafened(deafened);
  calls.patch({ deafened });
}

async function switchDevice(calls: CallManager, device: "microphone" | "camera", on: boolean): Promise<void> {
  const { session } = calls;
  const isCamera = device === "camera";
  const issue =
    session &&
    (await (isCamera ? session.setCamera(on) : session.setMicrophone(on)).then(
      () => null,
      (error) => (error instanceof DeviceError ? error.issue : "failed"),
    ));
  if (session !== calls.session) return;
  calls.patch({ devices: { ...calls.call.devices, [device]: issue } });
  if (issue === null) calls.patch(isCamera ? { cameraOn: on } : { micOn: on });
  refreshCall(calls);
}

/** After the user has chosen another speaker or volume. */
export function applyOutput(engine: Engine): void {
  const { session } = callManager(engine);
  if (session) setOutput(session);
}

/** The id of the one in use, where it is known. */
export function activeCallDevice(engine: Engine, kind: MediaDeviceKind): string | null {
  return callManager(engine).session?.activeDevice(kind) ?? null;
}

/** Answers whether the device could be had. */
export async function switchCallDevice(
  engine: Engine,
  kind: MediaDeviceKind,
  deviceId: string,
): Promise<boolean> {
  const calls = callManager(engine);
  const { session } = calls;
  if (!session) return false;
  const isDone = await session.switchDevice(kind, deviceId).then(
    () => true,
    () => false,
  );
  if (session !== calls.session) return isDone;
  if (!isDone) calls.patch({ error: "That device couldn't be used. Choose another." });
  refreshCall(calls);
  return isDone;
}

/** Browsers play nothing before the user has clicked. */
export async function startAudio(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  await calls.session?.startAudio().catch(() => {});
  calls.patch({ audioBlocked: false });
}
