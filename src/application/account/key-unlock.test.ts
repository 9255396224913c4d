/*
 * Checks with a fake clock that the mark for a sent code is bound to one address and lapses
 * exactly when 120,000 ms have passed.
 */
import { afterEach, expect, test, vi } from "vitest";
import { keyUnlockCodeRecentlySent, rememberKeyUnlockCodeSent } from "./key-unlock";

afterEach(() => {
  vi.useRealTimers();
  sessionStorage.clear();
});

test("a code counts as sent for two minutes, and for its own address only", () => {
  vi.useFakeTimers();
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(false);
  rememberKeyUnlockCodeSent("ada@example.test");
  // Stops at 119,999 ms, the last moment that still counts.
  vi.advanceTimersByTime(2 * 60_000 - 1);
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(true);
  expect(keyUnlockCodeRecentlySent("bo@example.test")).toBe(false);
  vi.advanceTimersByTime(1);
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(false);
});
