import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openDesktopSettings } from "../application/navigation/desktop-settings";
import { askBeforeLeaving } from "../application/navigation/leaving";
import { takePendingInvite } from "../application/navigation/pending-links";
import { DesktopRoot } from "./desktop-root";
import { DESKTOP_STATE, installFakeDesktop } from "./testing/fake-desktop";

/**
 * Vitest moves `vi.mock` above the imports, so a mock that its factory uses has to be hoisted too.
 */
const initRuntimeConfig = vi.hoisted(() => vi.fn<() => Promise<void>>());
vi.mock("../application/start/app-root", () => ({ AppRoot: () => "The app" }));
vi.mock("../application/api/config", () => ({ initRuntimeConfig }));

beforeEach(() => {
  // Tests here change the address of the page, and several expect to find it at "/home".
  window.history.replaceState(null, "", "/home");
  // Set anew each time, because clearing the mocks forgets their calls but need not undo a failure
  // that an earlier test has set.
  initRuntimeConfig.mockResolvedValue();
});
afterEach(() => {
  cleanup();
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

test("the app shows, and may be quit, once everything it starts with is there", async () => {
  let finishLoading = () => {};
  initRuntimeConfig.mockReturnValue(
    new Promise((resolve) => {
      // Takes the resolver out of the promise, so the test decides when the configuration is
      // there.
      finishLoading = resolve;
    }),
  );
  const profile = { ...DESKTOP_STATE.profile, mode: "economy" as const };
  const { desktop } = installFakeDesktop({
    state: async () => ({ ...DESKTOP_STATE, profile, isolatedTest: true }),
  });
  render(<DesktopRoot />);
  await screen.findByText("Vantro — Isolated local test");
  screen.getByText("Opening Vantro…");
  expect(document.documentElement.dataset.performance).toBe("economy");
  // The state of the host has come but the configuration hasn't, so the host must not yet hear
  // that the app isn't busy.
  expect(desktop.setBusy).not.toHaveBeenCalled();
  finishLoading();
  await screen.findByText("The app");
  expect(desktop.setBusy).toHaveBeenCalledExactlyOnceWith(false);
});

// An error with a message is shown in its own words; one without gets a general sentence.
test.each([
  [new Error("config.json is invalid: no apiBase"), "config.json is invalid: no apiBase"],
  [new Error(), "Vantro could not start."],
])("%s is shown, and the failed app can be quit", async (failure, message) => {
  initRuntimeConfig.mockRejectedValue(failure);
  const { desktop } = installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText(message);
  screen.getByRole("heading", { name: "Vantro could not start" });
  // Polled, because the message on the screen doesn't prove that the host has been told already. A
  // start that failed must not leave the host thinking that the app is busy.
  await vi.waitFor(() => expect(desktop.setBusy).toHaveBeenCalledExactlyOnceWith(false));
});

test("an ordinary browser is sent to the installed app", () => {
  // No fake host is installed here, which is what makes this an ordinary browser.
  render(<DesktopRoot />);
  screen.getByText("Open Vantro through the installed desktop application.");
  expect(initRuntimeConfig).not.toHaveBeenCalled();
});

test.each(["ctrlKey", "metaKey"])(
  "%s with a comma opens the settings when the host has told its state",
  async (key) => {
    // This request stays open for good, so the state can reach the page through `push.state`
    // alone.
    const { push } = installFakeDesktop({ state: () => new Promise(() => {}) });
    render(<DesktopRoot />);
    // `fireEvent` returns false when a listener has prevented the default, so the browser doesn't
    // act on the keys as well.
    const isLeftToTheBrowser = fireEvent.keyDown(window, { key: ",", [key]: true });
    expect(isLeftToTheBrowser).toBe(false);
    expect(screen.queryByRole("dialog")).toBeNull();
    // The keys were pressed before there was a state; the dialog must open now without a second
    // press.
    act(() => push.state(DESKTOP_STATE));
    await screen.findByRole("dialog", { name: "Desktop settings" });
  },
);

test("the settings show what the cache holds when they open", async () => {
  const { desktop } = installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText("The app");
  // Changed after the start, so the new size can show only if the host is asked again when the
  // settings open. 20 * 1024 * 1024 bytes read as 20.0 MB.
  vi.mocked(desktop.state).mockResolvedValue({ ...DESKTOP_STATE, cacheBytes: 20 * 1024 * 1024 });
  fireEvent.click(screen.getByRole("button", { name: "Desktop settings" }));
  await screen.findByText(/^20\.0 MB used\./);
});

test("the settings of the account lead to those of the computer", async () => {
  installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText("The app");
  const shown = vi.spyOn(HTMLElement.prototype, "scrollIntoView");
  act(() => openDesktopSettings("permissions"));
  const part = await screen.findByRole("region", { name: "Device permissions" });
  // `contexts` holds the element on which each call was made: exactly one scroll, to the part that
  // was asked for.
  expect(shown.mock.contexts).toEqual([part]);
});

test("a ready update is offered until the settings are open", async () => {
  const { push } = installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText("The app");
  // The offer must be absent before the update is pushed, or finding it afterwards would prove
  // nothing.
  expect(screen.queryByText("Vantro update ready")).toBeNull();
  act(() => push.state({ ...DESKTOP_STATE, update: { status: "downloaded" } }));
  fireEvent.click(screen.getByText("Vantro update ready"));
  await screen.findByRole("button", { name: "Restart and install" });
  expect(screen.queryByText("Vantro update ready")).toBeNull();
});

/** For the length of a test. */
function listen(event: string, listener: () => void): void {
  window.addEventListener(event, listener);
  // Listeners on `window` would outlast the test and hear the events of the next one.
  onTestFinished(() => window.removeEventListener(event, listener));
}

test("a link that the host hands over is kept before the screens hear of it", async () => {
  const { push } = installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText("The app");
  // One list for all three events, so that their order is checked along with their content.
  const heard: unknown[] = [];
  listen("vantro:route", () => heard.push(window.location.pathname));
  // Taken inside the listener: it gets the invite only if that was stored before the event was
  // sent.
  listen("vantro:desktop-pending-link", () => heard.push(takePendingInvite()));
  listen("online", () => heard.push("online"));
  push.navigate("/join/wxyz");
  // The page is first at the link's own path and then back at "/home", and the pending invite is
  // announced last, in capitals.
  expect(heard).toEqual(["/join/wxyz", "/home", "WXYZ"]);
  push.navigate("__resume");
  push.navigate("https://elsewhere.example/");
  // After the first three entries, "__resume" adds one "online", and the address of another site
  // adds nothing and leaves the path alone.
  expect(heard.slice(3)).toEqual(["online"]);
  expect(window.location.pathname).toBe("/home");
});

test("a link that would cost unsaved words waits for the answer, and is followed whole after it", async () => {
  const { push } = installFakeDesktop();
  render(<DesktopRoot />);
  await screen.findByText("The app");
  const question = vi.fn<(leave: () => void) => void>();
  const stopAsking = askBeforeLeaving(question);
  const moved = vi.fn();
  listen("vantro:route", moved);
  push.navigate("/join/wxyz");
  // Until there is an answer, neither the address nor the screens may move.
  expect([moved.mock.calls.length, window.location.pathname]).toEqual([0, "/home"]);
  // Answers with yes by calling the `leave` that was handed to the question.
  question.mock.lastCall?.[0]();
  stopAsking();
  // The whole link was held back, not just the change of address: the invite is stored, and the
  // page ends at "/home" as it does without a question.
  expect(takePendingInvite()).toBe("WXYZ");
  expect(window.location.pathname).toBe("/home");
});
