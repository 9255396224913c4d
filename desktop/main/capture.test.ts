/*
 * Drives a screen-sharing request from the page's call to the single answer it receives. `request`
 * starts `openCapture`, `openPicker` waits until the choice is open, and a test then ends that
 * choice by an answer, by time or by closing the window. The shared `host` carries the state
 * between these steps, and `expectClosed` checks that nothing of it is left over.
 */
import { BrowserWindow, type DesktopCapturerSource, desktopCapturer, session } from "electron";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { testHost } from "../testing/host";
import { captureSources, chooseCapture, openCapture } from "./capture";
import type { Host } from "./host";

const partition = session.fromPartition("capture");

/**
 * `toDataURL` is the one image method that `captureSources` calls, so the thumbnail needs no
 * other.
 */
function source(id: string, name: string): DesktopCapturerSource {
  const thumbnail = { toDataURL: () => `data:${id}` } as Electron.NativeImage;
  return { id, name, thumbnail, display_id: "7", appIcon: thumbnail };
}
const SCREEN = source("screen:0:0", "Screen 1");

let host: Host;
beforeEach(() => {
  vi.useFakeTimers();
  host = testHost();
  // The second source bears the picker's own title and must be filtered out, which leaves the
  // screen as the only offer.
  vi.mocked(desktopCapturer.getSources).mockResolvedValue([
    SCREEN,
    source("w", "Vantro — Share your screen"),
  ]);
});
// Without this the stubbed `process` of the Windows test would reach the tests after it.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The defaults pass every check on who is asking, so a test changes just the field it is about.
 * `done` is handed back unawaited, because it settles only when the choice has ended.
 */
function request(changes: Partial<Electron.DisplayMediaRequestHandlerHandlerRequest> = {}) {
  const answer = vi.fn();
  const done = openCapture(
    host,
    partition,
    {
      frame: host.main?.webContents.mainFrame ?? null,
      securityOrigin: ORIGIN,
      videoRequested: true,
      audioRequested: true,
      userGesture: true,
      ...changes,
    },
    answer,
  );
  return { answer, done };
}

async function openPicker() {
  const capture = request();
  // The sources are listed asynchronously before the picker exists. `captureChoice` is set after
  // `host.picker`, so once it is there the picker is too.
  await vi.waitFor(() => expect(host.captureChoice).not.toBeNull());
  const picker = host.picker;
  if (!picker) throw new Error("No picker opened");
  return { ...capture, picker };
}

function expectClosed(picker: BrowserWindow) {
  expect(picker.isDestroyed()).toBe(true);
  expect([host.picker, host.captureChoice, host.capturePending]).toEqual([null, null, false]);
  // A timer left over here would mean that the one-minute limit outlived its choice.
  expect(vi.getTimerCount()).toBe(0);
}

it("shares the source that the user chose in the picker", async () => {
  const { answer, done, picker } = await openPicker();
  expect(host.capturePending).toBe(true);
  expect(picker.loadURL).toHaveBeenCalledWith(`${ORIGIN}/capture-picker`);
  expect(captureSources(host)).toEqual([
    { id: SCREEN.id, name: "Screen 1", thumbnail: `data:${SCREEN.id}`, displayId: "7" },
  ]);
  // An unknown id throws without ending the choice, so the picker can still answer. `undefined` is
  // no cancellation; only null is.
  expect(() => chooseCapture(host, "screen:9:0")).toThrow("Invalid capture source");
  expect(() => chooseCapture(host, undefined)).toThrow("Invalid capture source");
  chooseCapture(host, SCREEN.id);
  // The first answer has already settled the promise, so this cancellation changes nothing.
  chooseCapture(host, null);
  await done;
  expect(answer.mock.calls).toEqual([[{ video: SCREEN }]]);
  expectClosed(picker);
  expect(captureSources(host)).toEqual([]);
});

it("adds the computer's sound on Windows when the page asks for it", async () => {
  // The stub inherits everything from the real `process` and overrides the platform alone. The
  // request asks for sound by default, which is the other condition for loopback audio.
  vi.stubGlobal("process", Object.create(process, { platform: { value: "win32" } }));
  const { answer, done } = await openPicker();
  chooseCapture(host, SCREEN.id);
  await done;
  expect(answer).toHaveBeenCalledWith({ video: SCREEN, audio: "loopback" });
});

// Each way resolves the choice with null. The minute matches `CHOICE_LIFETIME` exactly, and fake
// timers let it pass at once.
it.each([
  ["is cancelled", () => chooseCapture(host, null)],
  ["is left alone for a minute", () => vi.advanceTimersByTime(60_000)],
  ["is closed", () => host.picker?.close()],
])("shares nothing when the picker %s", async (_, end) => {
  const { answer, done, picker } = await openPicker();
  end();
  await done;
  expect(answer.mock.calls).toEqual([[null]]);
  expectClosed(picker);
});

// The second request is turned away before it touches the host's state, so the first choice stays
// open and can still be answered.
it("refuses a second request while the picker is open, and leaves the first alone", async () => {
  const { answer, done } = await openPicker();
  const second = request();
  await second.done;
  expect(second.answer.mock.calls).toEqual([[null]]);
  chooseCapture(host, SCREEN.id);
  await done;
  expect(answer).toHaveBeenCalledWith({ video: SCREEN });
});

// The changes are functions so that the foreign window is made inside the test. Frames are
// compared by identity, and another window's main frame is not the host's.
it.each([
  ["without a click", () => ({ userGesture: false })],
  ["from an embedded frame", () => ({ frame: new BrowserWindow().webContents.mainFrame })],
  ["from a frame that is gone", () => ({ frame: null })],
])("opens no picker for a request %s", async (_, changes) => {
  const { answer, done } = request(changes());
  await done;
  expect(answer.mock.calls).toEqual([[null]]);
  expect(host.capturePending).toBe(false);
});

// An empty list returns null before any picker is made, and a failed listing is caught and treated
// alike. Both must reset `capturePending`, or later requests would be refused.
it.each([
  ["there is nothing to share", async () => []],
  ["the sources can't be listed", () => Promise.reject(new Error("denied"))],
])("shares nothing when %s", async (_, getSources) => {
  vi.mocked(desktopCapturer.getSources).mockImplementationOnce(getSources);
  const { answer, done } = request();
  await done;
  expect(answer.mock.calls).toEqual([[null]]);
  expect(host.capturePending).toBe(false);
});
