import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { getPreferences, resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { makeCallState } from "../calls/ui/testing/call";
import { renderSignedIn } from "../testing/signed-in";
import { DeafenControl, MuteControl } from "./voice-controls";

beforeEach(() => {
  resetPreferences();
  return resetPreferences;
});

const controls = (
  <>
    <MuteControl />
    <DeafenControl />
  </>
);
const button = (name: string) => screen.getByRole("button", { name });

test("outside a call they choose how calls are joined, and to be heard is to hear", async () => {
  await renderSignedIn(controls);
  fireEvent.click(button("Mute"));
  expect(getPreferences()).toMatchObject({ joinMuted: true, joinDeafened: false });
  expect(button("Unmute").title).toBe("You'll join calls muted. Click to join unmuted");
  fireEvent.click(button("Deafen"));
  expect(getPreferences()).toMatchObject({ joinMuted: true, joinDeafened: true });
  fireEvent.click(button("Unmute"));
  expect(getPreferences()).toMatchObject({ joinMuted: false, joinDeafened: false });
});

test.each([
  ["in a call", { micOn: false, deafened: true }, ["Unmute", "Undeafen"]],
  // Listeners have nothing to mute, but they may want silence.
  ["as a listener", { listenOnly: true, micOn: false, deafened: true }, ["Mute", "Undeafen"]],
  ["while somebody calls", { phase: "incoming", micOn: false, deafened: true }, ["Mute", "Deafen"]],
] as const)("%s they show %j as %j", async (_, call, labels) => {
  await renderSignedIn(controls, { state: { call: makeCallState(call) } });
  for (const label of labels) expect(button(label)).toBeTruthy();
});

test("the menu of devices leaves out what only stands for another", async () => {
  const device = (deviceId: string, label: string) => ({ kind: "audioinput", deviceId, label });
  const enumerateDevices = async () => [
    device("default", "Default - Headset"),
    device("headset", "Headset"),
    { kind: "audiooutput", deviceId: "speaker", label: "Speaker" },
  ];
  Object.defineProperty(navigator, "mediaDevices", { configurable: true, value: { enumerateDevices } });
  updatePreferences({ microphoneId: "headset" });
  await renderSignedIn(controls);
  fireEvent.click(button("Input device"));
  const choices = await vi.waitFor(() => screen.getAllByRole("menuitemradio"));
  expect(choices.map(({ textContent }) => textContent)).toEqual(["System default", "Headset"]);
  expect(screen.getByRole("menuitemradio", { checked: true }).textContent).toBe("Headset");
  fireEvent.click(screen.getByRole("menuitemradio", { name: "System default" }));
  expect(getPreferences().microphoneId).toBeNull();
});
