import { act, renderHook } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { MINUTE_MS } from "../../../contract/time/durations";
import { useToday } from "./today";

test.each([
  ["at midnight", 10 * MINUTE_MS],
  ["soon after the computer has slept over midnight", MINUTE_MS],
])("another day begins %s", (_, passing) => {
  vi.useFakeTimers({ now: new Date(2026, 4, 15, 23, 50) });
  onTestFinished(() => void vi.useRealTimers());
  const { result, unmount } = renderHook(useToday);
  onTestFinished(unmount);
  expect(result.current).toBe(new Date(2026, 4, 15).getTime());
  if (passing === MINUTE_MS) vi.setSystemTime(new Date(2026, 4, 16, 8));
  act(() => void vi.advanceTimersByTime(passing));
  expect(result.current).toBe(new Date(2026, 4, 16).getTime());
});
