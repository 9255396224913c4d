import { act, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getPreferences, resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { renderSignedIn } from "../../testing/signed-in";
import VoiceAudioPage from "./voice-audio-page";

/**
 * A real event target, so that a test can announce a change of devices and the page's own listener
 * hears it.
 */
const devices = Object.assign(new EventTarget(), { enumerateDevices: vi.fn(), getUserMedia: vi.fn() });
const device = (kind: string, deviceId: string, label = deviceId) => ({ kind, deviceId, label });

beforeEach(() => {
  resetPreferences();
  devices.getUserMedia.mockReset();
  devices.enumerateDevices.mockResolvedValue([
    device("audioinput", "default"),
    device("audioinput", "desk", "Desk microphone"),
    device("audiooutput", "ears", "Headphones"),
  ]);
  // It has to be configurable, or the deletion after each test would fail and the devices would
  // stay on the navigator.
  Object.defineProperty(navigator, "mediaDevices", { configurable: true, value: devices });
});
afterEach(() => Reflect.deleteProperty(navigator, "mediaDevices"));

const open = () => renderSignedIn(<VoiceAudioPage title="Voice & Audio" />);
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test("devices are chosen from what is plugged in", async () => {
  await open();
  await userEvent.selectOptions(
    screen.getByRole("combobox", { name: "Microphone" }),
    await screen.findByRole("option", { name: "Desk microphone" }),
  );
  expect(getPreferences().microphoneId).toBe("desk");
  devices.enumerateDevices.mockResolvedValue([device("audioinput", "new", "New headset")]);
  // The page lists the devices again asynchronously, so the new option is awaited and not read at
  // once.
  act(() => void devices.dispatchEvent(new Event("devicechange")));
  await screen.findByRole("option", { name: "New headset" });
  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Microphone" }), "Default");
  // The default option has an empty value, which the page stores as null.
  expect(getPreferences().microphoneId).toBeNull();
});

test("push to talk begins with its first key, and keeps it", async () => {
  await open();
  const [voice, key] = screen.getAllByRole<HTMLInputElement>("radio");
  if (!voice || !key) throw new Error("Both modes are there");
  const heard = vi.fn();
  // This listens in the bubbling phase. The section's listener stops the event on the window in
  // the capture phase, so a key it takes never gets here.
  window.addEventListener("keydown", heard);
  await userEvent.click(key);
  screen.getByText("Press the key you want (Escape cancels).");
  // Without a key the mode doesn't change yet, so voice stays checked while the page listens.
  expect(voice.checked).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(getPreferences()).toMatchObject({ pushToTalk: false, pttKey: null });

  await userEvent.click(key);
  await userEvent.keyboard("{Shift}");
  screen.getByText("Hold Left Shift to talk in calls.");
  expect(getPreferences()).toMatchObject({ pushToTalk: true, pttKey: "ShiftLeft" });
  // Going to voice and back needs no key press, because the stored key is kept.
  await userEvent.click(voice);
  await userEvent.click(key);
  expect(getPreferences().pushToTalk).toBe(true);
  // Nobody else takes the keys for their own.
  expect(heard).not.toHaveBeenCalled();
  window.removeEventListener("keydown", heard);
});

test("the check takes the microphone of calls, and lets go of it however late it comes", async () => {
  updatePreferences({ microphoneId: "desk", noiseReduction: false });
  const stop = vi.fn();
  // Replaced as soon as the promise below is made, which lets the test decide when the devices are
  // granted.
  let allow = (_: unknown) => {};
  devices.getUserMedia.mockReturnValue(new Promise((resolve) => (allow = resolve)));
  await open();
  await press("Start the check");
  await waitFor(() => expect(devices.getUserMedia).toHaveBeenCalled());
  // The constraints are matched in part, so others may stand beside these.
  const audio = { deviceId: { exact: "desk" }, noiseSuppression: false, autoGainControl: false };
  expect(devices.getUserMedia.mock.calls[0]?.[0]).toMatchObject({ audio, video: true });
  await press("Stop");
  // The stream comes after the stop. It only has getTracks, which is all that releasing it needs.
  allow({ getTracks: () => [{ stop }] });
  await waitFor(() => expect(stop).toHaveBeenCalled());
});

test("a refused check says why, and is off", async () => {
  devices.getUserMedia.mockRejectedValue(new DOMException("", "NotAllowedError"));
  await open();
  await press("Start the check");
  await screen.findByText(/^Vantro isn't allowed to use your microphone or camera\./);
  // The button has its first name again, which shows that the failure ended the check.
  screen.getByRole("button", { name: "Start the check" });
});
