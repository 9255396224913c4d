/*
 * Drives the motion module with a fake IntersectionObserver and fake timers, so that sight and
 * time move only when a test says so. The module keeps its observer and clock in module variables,
 * which is why each test imports it anew inside its body, after the reset and the stubs of
 * `beforeEach`.
 */
import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

/** The page's one observer, as the test moves things in and out of sight. */
let see: (element: Element, isIntersecting: boolean) => void;

beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers();
  let made = 0;
  class Observer {
    observe = vi.fn();
    unobserve = vi.fn();
    constructor(callback: (entries: object[]) => void) {
      // A second observer within one test fails right here, in its constructor.
      expect(++made).toBe(1);
      see = (target, isIntersecting) => callback([{ target, isIntersecting }]);
    }
  }
  vi.stubGlobal("IntersectionObserver", Observer);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("one clock moves what is on screen, and stands still when nothing is", async () => {
  const { moveWhileSeen } = await import("./motion");
  const [one, other] = [document.createElement("b"), document.createElement("i")];
  const drawn: string[] = [];
  const stopOne = moveWhileSeen(one, () => drawn.push("one"));
  moveWhileSeen(other, () => drawn.push("other"));
  // Being watched is not enough: the clock starts only with the first report that something is in
  // sight.
  expect(vi.getTimerCount()).toBe(0);

  see(one, true);
  see(other, true);
  expect(vi.getTimerCount()).toBe(1);
  vi.advanceTimersToNextTimer();
  see(other, false);
  vi.advanceTimersToNextTimer();
  // The first tick draws both, in the order in which they came into sight; the second finds only
  // `one`.
  expect(drawn).toEqual(["one", "other", "one"]);
  stopOne();
  expect(vi.getTimerCount()).toBe(0);
});

test("a slow computer is spared all motion, from the moment when the host says so", async () => {
  const { useReducedMotion } = await import("./motion");
  // Has to be imported after the reset as well: a static import would hold another copy of the
  // module, and setting the mode there wouldn't reach the one that motion listens to.
  const { setPerformanceMode } = await import("../../application/preferences/performance");
  const { result, unmount } = renderHook(useReducedMotion);
  expect(result.current).toBe(false);
  act(() => setPerformanceMode("economy"));
  expect(result.current).toBe(true);
  act(() => setPerformanceMode("balanced"));
  expect(result.current).toBe(false);
  unmount();
});
