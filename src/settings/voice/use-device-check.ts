/*
 * Runs the device check as one effect that lives as long as isRunning is true. It picks a
 * microphone, opens the stream, lists the devices, fills the preview and then reports the level.
 * Each run has its own abort signal, and stopping, unmounting or changing an input aborts it,
 * which releases the tracks and ends the metering. A failed start keeps its reason and switches
 * the check off.
 */
import { type RefObject, useEffect, useState } from "react";
import { usePreferences } from "../../application/preferences/prefs";
import { presentMicrophone } from "../../application/present-microphone";
import { listAudioDevices, listCallDevices, microphoneConstraints } from "../../calls/devices";
import { openMediaCheckStream, stopStream, watchLevel } from "./media-check";

type Devices = Awaited<ReturnType<typeof listCallDevices>>;

interface CheckedDevices {
  /** Empty for the one that calls use. */
  microphoneId: string;
  /** Empty for any. */
  cameraId: string;
}

interface DeviceCheck {
  isRunning: boolean;
  setRunning(isRunning: boolean): void;
  /** Why the last start failed. */
  failure: "refused" | "failed" | null;
  isCameraMissing: boolean;
  microphones: Devices;
  cameras: Devices;
  /** In percent. */
  level: number;
}

/** Holds the devices while it runs, and shows the camera in the preview. */
export function useDeviceCheck(
  preview: RefObject<HTMLVideoElement | null>,
  { microphoneId, cameraId }: CheckedDevices,
): DeviceCheck {
  const { noiseReduction, microphoneId: usualMicrophoneId } = usePreferences();
  const [isRunning, setRunning] = useState(false);
  const [failure, setFailure] = useState<DeviceCheck["failure"]>(null);
  const [isCameraMissing, setCameraMissing] = useState(false);
  const [microphones, setMicrophones] = useState<Devices>([]);
  const [cameras, setCameras] = useState<Devices>([]);
  const [level, setLevel] = useState(0);

  useEffect(() => {
    if (!isRunning) return;
    const over = new AbortController();
    const { signal } = over;
    const start = async () => {
      const chosen = microphoneId || (await presentMicrophone(usualMicrophoneId));
      const audio = microphoneConstraints({ noiseReduction, microphoneId: chosen });
      const { stream, cameraMissing } = await openMediaCheckStream(audio, cameraId);
      // A request for devices can't be withdrawn, so a stream may come after the stop. The abort
      // has then already fired and a listener added now would never run, so the tracks are stopped
      // directly.
      if (signal.aborted) return stopStream(stream);
      signal.addEventListener("abort", () => stopStream(stream));
      // Only now they have names.
      setMicrophones(await listAudioDevices("audioinput"));
      setCameras(await listCallDevices("videoinput"));
      // The check may have been stopped while the lists were fetched. The listener above has then
      // released the stream, and it must not reach the preview or the meter.
      if (signal.aborted) return;
      setCameraMissing(cameraMissing);
      if (preview.current) preview.current.srcObject = stream;
      watchLevel(stream, signal, (share) => setLevel(Math.round(share * 100)));
      setFailure(null);
    };
    start().catch((error) => {
      // A late error from an ended run must not switch off the one that followed it.
      if (signal.aborted) return;
      setFailure(error instanceof DOMException && error.name === "NotAllowedError" ? "refused" : "failed");
      // This also runs the cleanup, which releases a stream that was opened before the error.
      setRunning(false);
    });
    return () => {
      over.abort();
      setLevel(0);
    };
  }, [isRunning, preview, noiseReduction, usualMicrophoneId, microphoneId, cameraId]);

  return { isRunning, setRunning, failure, isCameraMissing, microphones, cameras, level };
}
