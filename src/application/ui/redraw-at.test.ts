/*
 * Checks on a fake clock that the hook draws again at the very millisecond, and not one before.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { useRedrawAt } from "./redraw-at";

const DAY = 24 * 60 * 60_000;

// 40 days are 3,456,000,000 ms, more than the 2,147,483,647 that one timer can wait, so the hook
// must start another after the first.
test.each([1, 40])("what ends in %d days is drawn again when it does", (days) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const end = Date.now() + days * DAY;
  const { result } = renderHook(() => {
    useRedrawAt(end);
    return Date.now() >= end;
  });
  act(() => void vi.advanceTimersByTime(days * DAY - 1));
  expect(result.current).toBe(false);
  act(() => void vi.advanceTimersByTime(1));
  expect(result.current).toBe(true);
});
