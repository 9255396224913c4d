/** Tries a microphone and a camera before a call. What is chosen here is for the check alone. */
import { Square } from "lucide-react";
import { useRef, useState } from "react";
import { refusedDeviceText } from "../../application/refused-device";
import { ErrorBanner, InfoBanner } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { DesktopSettingsButton } from "../../application/ui/links/desktop-settings-button";
import { Card } from "../../application/ui/settings/settings-card";
import { withDefault } from "./device-options";
import { useDeviceCheck } from "./use-device-check";
import "./device-check.css";

/**
 * Keyed by the reasons that useDeviceCheck gives, so a failure looks up its own text. A new reason
 * there needs an entry here.
 */
const FAILURES = {
  refused: refusedDeviceText("microphone or camera"),
  failed: "Your microphone or camera couldn't be started.",
};
const ONLY_MICROPHONE = "No camera could be started, so only your microphone is being checked.";

/**
 * Holds the two choices and the video element, and leaves opening and releasing the devices to
 * useDeviceCheck. Choosing another device during a check changes the hook's input, so the running
 * stream is stopped and a new one opened.
 */
export function DeviceCheck() {
  // Empty at first, which makes the hook take the microphone set for calls, not just the system's
  // default.
  const [microphoneId, setMicrophoneId] = useState("");
  const [cameraId, setCameraId] = useState("");
  // The video is only rendered during a check, so this is null before the start. The hook fills it
  // once the stream has come.
  const preview = useRef<HTMLVideoElement>(null);
  const check = useDeviceCheck(preview, { microphoneId, cameraId });
  // A failed start also ends the check, so the failure has to be shown outside the part that
  // depends on isRunning.
  const { isRunning, failure } = check;
  return (
    <Card
      title="Check microphone and camera"
      sub="Nothing is recorded or sent. The devices are released when you stop."
      actions={
        <button
          type="button"
          className={isRunning ? "button secondary small" : "button small"}
          onClick={() => check.setRunning(!isRunning)}
        >
          {isRunning && <Square size={14} aria-hidden />}
          {isRunning ? "Stop" : "Start the check"}
        </button>
      }
    >
      <ErrorBanner text={failure && FAILURES[failure]}>
        {failure === "refused" && <DesktopSettingsButton part="permissions" />}
      </ErrorBanner>
      {isRunning && (
        <>
          <InfoBanner text={check.isCameraMissing ? ONLY_MICROPHONE : null} />
          <div className="device-check">
            <video ref={preview} muted playsInline autoPlay />
            <div>
              <SelectField
                label="Microphone"
                options={withDefault(check.microphones)}
                value={microphoneId}
                onValue={setMicrophoneId}
              />
              <LevelMeter percent={check.level} />
              <SelectField
                label="Camera"
                options={withDefault(check.cameras)}
                value={cameraId}
                onValue={setCameraId}
              />
            </div>
          </div>
        </>
      )}
    </Card>
  );
}

/**
 * Takes whole percents from 0 to 100, the range that the meter announces. A level of 0.5 from the
 * microphone arrives as 50 and fills half the width.
 */
function LevelMeter({ percent }: { percent: number }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: the browser's own meter can't be a row of lights
    <div
      className="device-check-level"
      role="meter"
      aria-label="Microphone level"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
    >
      <i style={{ width: `${percent}%` }} />
    </div>
  );
}
