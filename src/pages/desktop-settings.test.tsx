/*
 * Renders the settings dialog over a fake host and a fake list of media devices, and checks what a
 * user would read and could press. A test hands `open` the state to begin with and the host
 * methods to replace; the dialog's answers then flow back through `Opened`, which holds the state
 * as the real page does. Elements are found by their English labels, so the language is fixed
 * before each test. The device mocks are shared by the whole file, and a test that needs other
 * devices sets them before it calls `open`.
 */
import { cleanup, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopState, VantroDesktop } from "../../desktop/shared/bridge";
import DesktopSettingsDialog from "./desktop-settings";
import { DESKTOP_STATE, installFakeDesktop } from "./testing/fake-desktop";

const devices = {
  enumerateDevices: vi.fn(),
  getUserMedia: vi.fn(),
  addEventListener: vi.fn(),
  removeEventListener: vi.fn(),
};

beforeEach(() => {
  // Replaces whatever enumerateDevices was told by the test before, such as a rejection, which
  // would otherwise carry over.
  devices.enumerateDevices.mockResolvedValue([]);
  vi.stubGlobal("navigator", { ...navigator, languages: ["en"], language: "en", mediaDevices: devices });
});
afterEach(() => {
  // Unmounts first, while the fake navigator is still in place.
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * Keeps the state that onState delivers. With a fixed state a choice could not be seen to change
 * after the host's answer.
 */
function Opened({ changes }: { changes: Partial<DesktopState> }) {
  const [state, setState] = useState({ ...DESKTOP_STATE, ...changes });
  return <DesktopSettingsDialog state={state} onState={setState} onClose={() => {}} />;
}

/**
 * `changes` sets what is shown at first and `answers` what the host says later. The two are
 * independent, so a test can show one cache size and have the host report another.
 */
function open(changes: Partial<DesktopState> = {}, answers: Partial<VantroDesktop> = {}) {
  const { desktop } = installFakeDesktop(answers);
  render(<Opened changes={changes} />);
  return desktop;
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });
/**
 * An option can be named by its text or its value. The cache sizes are chosen by value, as "512",
 * because their text carries invisible direction marks.
 */
const choose = (label: string, option: string) =>
  userEvent.selectOptions(screen.getByLabelText(label), option);

test("a choice shows what the host answers, and says when it needs a restart", async () => {
  const desktop = open(
    {},
    {
      preferences: vi.fn(async (patch) => ({
        ...DESKTOP_STATE,
        preferences: { ...DESKTOP_STATE.preferences, ...patch },
      })),
    },
  );
  await choose("Performance mode", "Economy — fewer effects");
  // Only the changed preference is sent, not the whole set.
  expect(desktop.preferences).toHaveBeenLastCalledWith({ performance: "economy" });
  expect(screen.queryByText(/takes full effect/)).toBeNull();
  await choose("Cache budget", "512");
  // The number 512 is expected, although a select element itself deals in strings.
  expect(desktop.preferences).toHaveBeenLastCalledWith({ cacheMB: 512 });
  screen.getByText("This setting takes full effect after restarting Vantro.");
  expect(screen.getByLabelText<HTMLSelectElement>("Cache budget").value).toBe("512");
});

test("a refused choice stays as it was, with the host's reason", async () => {
  const reason = "Finish the update check, download or verification before changing channels.";
  // The rejection ends in the dialog's `run`, which shows its message. onState isn't reached, so
  // the list still has "stable".
  open({}, { preferences: () => Promise.reject(new Error(reason)) });
  await choose("Channel", "Beta");
  expect((await screen.findByRole("alert")).textContent).toBe(reason);
  expect(screen.getByLabelText<HTMLSelectElement>("Channel").value).toBe("stable");
});

test("what would disturb a call waits for its end", () => {
  // "downloaded" is needed as well as `busy`, since the install button is drawn in that state
  // only.
  open({ busy: true, update: { status: "downloaded" } });
  const waiting = [
    "Clear temporary media cache",
    "Reset device permissions",
    "Test microphone",
    "Test camera",
    "Restart and install",
  ];
  // Comparing the list of names that are still enabled with an empty one makes a failing test say
  // which buttons they are.
  expect(waiting.filter((name) => !button(name).disabled)).toEqual([]);
  screen.getByText("Calls or transfers are active. Restart and cache clearing will wait.");
});

test("what this computer has nothing for can't be switched on", () => {
  open({ withoutEffect: ["closeToTray", "startAtLogin", "notifications"] });
  const section = within(screen.getByRole("region", { name: "Desktop behavior" }));
  // The tray and login switches disappear, while the one for notifications stays with a line of
  // explanation, which leaves one checkbox.
  expect(section.getAllByRole("checkbox")).toHaveLength(1);
  section.getByText(/^This computer can't show notifications yet/);
});

test("clearing the cache shows its new size", async () => {
  // The first size comes from DESKTOP_STATE. The zero is seen only if the dialog asks for the
  // state again after clearing.
  open({}, { state: async () => ({ ...DESKTOP_STATE, cacheBytes: 0 }) });
  screen.getByText(/^1\.5 MB used\./);
  await userEvent.click(button("Clear temporary media cache"));
  await screen.findByText("Temporary media cleared. Your account data is preserved.");
  screen.getByText(/^0\.0 MB used\./);
});

// Each row gives the update, the status line and the further buttons. 42.6 is rounded to 43, and a
// message takes the place of the bare status.
test.each([
  [{ status: "downloading", percent: 42.6 }, "downloading · 43%", []],
  [{ status: "available", message: "Vantro 2 is available." }, "Vantro 2 is available.", ["Download update"]],
  [{ status: "disabled", message: "Updates are off." }, "Updates are off.", []],
] as const)("the update state %o", (update, line, actions) => {
  open({ update });
  const section = within(screen.getByRole("region", { name: "Updates" }));
  expect(section.getByRole("status").textContent).toBe(line);
  expect(section.queryByRole("progressbar") !== null).toBe(update.status === "downloading");
  expect(button("Check for updates").disabled).toBe(update.status === "disabled");
  expect(section.getAllByRole("button").map(({ textContent }) => textContent)).toEqual([
    "Check for updates",
    ...actions,
  ]);
});

test("devices and their permissions are told by name where it is known", async () => {
  devices.enumerateDevices.mockResolvedValue([
    { kind: "audioinput", label: "Headset" },
    { kind: "audioinput", label: "" },
  ]);
  open({ permissions: { microphone: true, camera: false } });
  await screen.findByText("Headset, Available device (permission needed for name)");
  // Both entries are microphones, so cameras and audio outputs have nothing to list. The speakers
  // have no entry among the permissions, which reads as "Ask when needed".
  expect(screen.getAllByText("None detected")).toHaveLength(2);
  screen.getByText("microphone: Allowed · camera: Blocked · speakers: Ask when needed");
});

test("a device that was allowed for a test tells its name", async () => {
  const microphone = { kind: "audioinput", label: "" };
  // Returns a fresh copy for each call. The name set during the test thus can't slip into the list
  // already on show; it appears only when the devices are listed again.
  devices.enumerateDevices.mockImplementation(async () => [{ ...microphone }]);
  devices.getUserMedia.mockImplementation(async () => {
    microphone.label = "Headset";
    return { getTracks: () => [] };
  });
  open();
  await screen.findByText("Available device (permission needed for name)");
  await userEvent.click(button("Test microphone"));
  await screen.findByText("Headset");
});

test("without access to devices messaging goes on", async () => {
  devices.enumerateDevices.mockRejectedValue(new Error("denied"));
  open();
  await screen.findByText("Device access is unavailable. Messaging remains available.");
});
