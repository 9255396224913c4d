/*
 * Follows a page of build "one" while the server answers with another build. Each test imports the
 * module anew and then moves the clock, the page's visibility and the errors that reach the
 * window, to see when the page asks, offers the new build or reloads. The reload is a mock, so the
 * page lives on and the calls can be counted.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const page = (buildId: string) =>
  new Response(`<script>window.vantroPage = {"buildId": "${buildId}"}</script>`);
/**
 * Unless a test says otherwise, the server has build "two", which differs from the page's "one".
 */
const fetched = vi.fn(async () => page("two"));
const reload = vi.fn();
let hidden = false;
let stop = () => {};

beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers({ now: 1_000_000 });
  vi.stubGlobal("fetch", fetched);
  // The cache can't be opened in any of these tests, and the new build has to be offered all the
  // same.
  vi.stubGlobal("caches", { open: () => Promise.reject(new Error("full")) });
  vi.stubGlobal("vantroPage", { buildId: "one" });
  vi.spyOn(window.location, "reload").mockImplementation(reload);
  vi.spyOn(document, "hidden", "get").mockImplementation(() => hidden);
  hidden = false;
  // What one test has left in the session must not hold back a reload in the next.
  sessionStorage.clear();
});
afterEach(() => {
  stop();
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  // The fetch and reload mocks are shared by the tests, which count their calls.
  vi.clearAllMocks();
});

/**
 * The banner and the watch come from the same import, since a reset in between would give them
 * separate state.
 */
async function watch() {
  const { NewBuildBanner, startNewBuildWatch } = await import("./new-build");
  render(<NewBuildBanner />);
  stop = startNewBuildWatch();
}

const show = (isHidden: boolean) =>
  act(async () => {
    hidden = isHidden;
    document.dispatchEvent(new Event("visibilitychange"));
    // Moving the clock by nothing lets the fetched answer arrive and be drawn before the test goes
    // on.
    await vi.advanceTimersByTimeAsync(0);
  });

test("a new build is offered, and taken once the page is hidden and idle", async () => {
  // Imported after the reset, so that these are the same instances that the watch looks at.
  const { beginBusy } = await import("../busy");
  const { holdPage } = await import("../navigation/page-hold");
  await watch();
  await show(false);
  screen.getByText("A new version of Vantro is ready.");
  // Two things hold the page, a call and files being sent. Ending the call isn't enough: five
  // minutes later there is still no reload, and it comes only after the files have let go too.
  const endCall = beginBusy();
  const sendFiles = holdPage();
  await show(true);
  expect(reload).not.toHaveBeenCalled();
  endCall();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(reload).not.toHaveBeenCalled();
  sendFiles();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(reload).toHaveBeenCalledOnce();
});

test.each(["one", "development", ""])("the build '%s' is no new one", async (build) => {
  // Only the first answer has this build. The next one is "two" again, and its banner shows that
  // the watch went on.
  fetched.mockResolvedValueOnce(page(build));
  await watch();
  await show(false);
  expect(screen.queryByRole("status")).toBeNull();
  // Showing the page again at once doesn't ask the server a second time. After 30 seconds it does.
  await show(false);
  expect(fetched).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(30_000);
  await show(false);
  screen.getByRole("status");
});

test("an answer that comes after the end of the watch changes nothing", async () => {
  await watch();
  // Sent without waiting, so the watch is stopped while its answer is still on the way.
  document.dispatchEvent(new Event("visibilitychange"));
  stop();
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(screen.queryByRole("status")).toBeNull();
});

test("inside the desktop app nothing is fetched", async () => {
  vi.stubGlobal("vantroDesktop", {});
  await watch();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(fetched).not.toHaveBeenCalled();
});

test("code that the server no longer has reloads the page, at most once a minute", async () => {
  await watch();
  const fail = (reason: unknown) =>
    window.dispatchEvent(Object.assign(new Event("unhandledrejection"), { reason }));
  // Neither of these may reload: the first is some other failure, and the second has fitting words
  // but is a string instead of an error.
  fail(new Error("socket hang up"));
  fail("Loading chunk 7 failed");
  expect(reload).not.toHaveBeenCalled();
  fail(new TypeError("Failed to fetch dynamically imported module: https://app/x.js"));
  // Only 10 seconds after the first reload, this failure is passed over. The next one comes at 70
  // seconds and counts again.
  vi.advanceTimersByTime(10_000);
  fail(new Error("Loading CSS chunk 7 failed."));
  expect(reload).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(60_000);
  // The message says nothing here, so the error has to be known by its name.
  fail(Object.assign(new Error("gone"), { name: "ChunkLoadError" }));
  expect(reload).toHaveBeenCalledTimes(2);
});
