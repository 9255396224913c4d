/** Microphones, cameras and speakers: how they are opened, listed, and why one can't be had. */
import type { DeviceIssue } from "./call-state";

/** The browser's name for whichever the system has chosen. */
export const SYSTEM_DEFAULT = "default";

export interface MicrophoneOptions {
  noiseReduction: boolean;
  echoCancellation?: boolean;
  /** Goes with the noise reduction where nothing is said. */
  autoGain?: boolean;
  /** One that is there. */
  microphoneId?: string | null;
}

export function microphoneConstraints(options: MicrophoneOptions) {
  const { noiseReduction, echoCancellation = true, autoGain = noiseReduction, microphoneId } = options;
  return {
    echoCancellation,
    noiseSuppression: noiseReduction,
    autoGainControl: autoGain,
    deviceId: microphoneId ? { exact: microphoneId } : undefined,
  };
}

const ISSUES: readonly [DeviceIssue, readonly string[]][] = [
  ["denied", ["NotAllowedError", "SecurityError", "PermissionDeniedError"]],
  ["missing", ["NotFoundError", "DevicesNotFoundError", "OverconstrainedError"]],
  ["busy", ["NotReadableError", "TrackStartError", "AbortError"]],
];

export function classifyDeviceError(error: unknown): DeviceIssue {
  const name = error instanceof Error ? error.name : "";
  return ISSUES.find(([, names]) => names.includes(name))?.[0] ?? "failed";
}

const KIND_NAMES = { audioinput: "Microphone", videoinput: "Camera", audiooutput: "Speaker" };

/** Without asking the user for anything: before they have allowed a device, browsers tell little of it. */
export async function listCallDevices(
  kind: MediaDeviceKind,
): Promise<Pick<MediaDeviceInfo, "deviceId" | "label">[]> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  return devices
    .filter((device) => device.kind === kind)
    .map(({ deviceId, label }, index) => ({ deviceId, label: label || `${KIND_NAMES[kind]} ${index + 1}` }));
}

/** The system's other names for one of the rest, and what browsers say before they may tell more. */
const NO_DEVICES = [SYSTEM_DEFAULT, "communications", ""];

/** For a choice that lasts, beside "System default". */
export async function listAudioDevices(kind: "audioinput" | "audiooutput") {
  const devices = await listCallDevices(kind);
  return devices.filter(({ deviceId }) => !NO_DEVICES.includes(deviceId));
}
