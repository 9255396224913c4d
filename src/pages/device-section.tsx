/** The computer's microphones, cameras and speakers, with a short test that proves that one can be used. */
import { useCallback, useEffect, useRef, useState } from "react";
import type { LabelKey } from "../i18n/catalog/keys";
import { DeviceTest, type TestedDevice } from "./device-test";
import { Section, type SectionProps } from "./settings-section";

/**
 * Kinds as the browser names them, each with its label, in the order shown.
 */
const DEVICE_KINDS: readonly (readonly [MediaDeviceKind, LabelKey])[] = [
  ["audioinput", "desktop_microphones"],
  ["videoinput", "desktop_cameras"],
  ["audiooutput", "desktop_audio_outputs"],
];

interface DeviceSectionProps extends SectionProps {
  /**
   * Null takes the notice away, as at the end of a test.
   */
  onNotice: (notice: string | null) => void;
}

export function DeviceSection({ state, text, run, onNotice }: DeviceSectionProps) {
  const { devices, unavailable, refresh } = useMediaDevices();
  const [tested, setTested] = useState<TestedDevice | null>(null);
  const [isLost, setLost] = useState(false);
  const preview = useRef<HTMLVideoElement>(null);
  // The initializer runs once, so the section keeps a single DeviceTest through all renders. Its
  // callbacks are those of the first render, which is enough: they use state setters, and the
  // dialog passes one as onNotice too.
  const [test] = useState(() => {
    const onEnd = () => {
      setTested(null);
      onNotice(null);
    };
    return new DeviceTest({ onStart: setTested, onEnd, onLost: () => setLost(true) });
  });
  // Closing the dialog ends a running test, so that no microphone or camera stays in use.
  useEffect(() => () => test.stop(), [test]);

  const startDeviceTest = (device: TestedDevice) =>
    run(async () => {
      // Any running test ends first, even when the new one is then refused. The error thrown for a
      // busy host is caught by `run` and shown as the dialog's error.
      test.stop();
      if (state.busy) throw new Error(text("desktop_finish_your_call_or_transfers_before_testing_devices"));
      // A start that doesn't succeed leaves the lost-device message and the notice as they were.
      if (!(await test.start(device, preview.current))) return;
      setLost(false);
      void refresh(); // the names are there once a device may be used
      onNotice(
        text(
          device === "camera"
            ? "desktop_camera_preview_is_active_for_10_seconds"
            : "desktop_microphone_detected_the_test_stops_in_10_seconds",
        ),
      );
    });

  // Two microphones labelled "Headset" and "" give "Headset" and the text for an unnamed device,
  // joined by a comma. An empty list joins to "", which falls through to the text for none.
  const names = (kind: MediaDeviceKind) =>
    devices
      .filter((device) => device.kind === kind)
      .map((device) => device.label || text("desktop_available_device"))
      .join(", ") || text("desktop_none_detected");
  // The video element is always in the page and merely hidden. `test.start` is given
  // `preview.current` before `tested` is set, so an element drawn only during a test would come
  // too late.
  return (
    <Section title={text("desktop_devices")}>
      <p className="faint">{text("desktop_choose_your_call_devices_in_vantro_settings_voice_amp_audio")}</p>
      {DEVICE_KINDS.map(([kind, label]) => (
        <p key={kind}>
          {text(label)}: <span className="muted">{names(kind)}</span>
        </p>
      ))}
      <div className="setting-actions">
        <button
          type="button"
          className="button secondary small"
          disabled={state.busy}
          onClick={() => startDeviceTest("microphone")}
        >
          {text("desktop_test_microphone")}
        </button>
        <button
          type="button"
          className="button secondary small"
          disabled={state.busy}
          onClick={() => startDeviceTest("camera")}
        >
          {text("desktop_test_camera")}
        </button>
        {tested && (
          <button type="button" className="button secondary small" onClick={() => test.stop()}>
            {text("desktop_stop_test")}
          </button>
        )}
      </div>
      <video ref={preview} className="device-preview" hidden={tested !== "camera"} muted playsInline />
      {isLost && (
        <p role="status">
          {text("desktop_the_device_was_disconnected_choose_another_device_in_your_call_s")}
        </p>
      )}
      {unavailable && (
        <p role="status">{text("desktop_device_access_is_unavailable_messaging_remains_available")}</p>
      )}
    </Section>
  );
}

function useMediaDevices() {
  // An empty list means that no devices were found, null that they can't be listed. Only null
  // shows the message about missing access.
  const [devices, setDevices] = useState<MediaDeviceInfo[] | null>([]);
  const refresh = useCallback(async () => {
    // Where `mediaDevices` doesn't exist the whole chain gives undefined, which ends as null just
    // like a refusal.
    const found = await navigator.mediaDevices?.enumerateDevices().catch(() => null);
    setDevices(found ?? null);
  }, []);
  useEffect(() => {
    // Kept in a constant so that the listener is removed from the same object it was added to.
    const media = navigator.mediaDevices;
    void refresh();
    media?.addEventListener("devicechange", refresh);
    return () => media?.removeEventListener("devicechange", refresh);
  }, [refresh]);
  return { devices: devices ?? [], unavailable: devices === null, refresh };
}
