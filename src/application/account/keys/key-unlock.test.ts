/*
 * Checks how long a mailed code counts as sent, and what ends that early. The mark lives in the
 * session storage, which is cleared after each test along with the fake clock.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ApiClient } from "../../api/api";
import { keyUnlockCodeRecentlySent, rememberKeyUnlockCodeSent, unlockKeyBackup } from "./key-unlock";

afterEach(() => {
  vi.useRealTimers();
  sessionStorage.clear();
});

test("a code counts as sent for two minutes, and for its own session only", () => {
  vi.useFakeTimers();
  expect(keyUnlockCodeRecentlySent("ses_1")).toBe(false);
  rememberKeyUnlockCodeSent("ses_1");
  vi.advanceTimersByTime(2 * 60_000 - 1);
  expect(keyUnlockCodeRecentlySent("ses_1")).toBe(true);
  expect(keyUnlockCodeRecentlySent("ses_2")).toBe(false);
  vi.advanceTimersByTime(1);
  expect(keyUnlockCodeRecentlySent("ses_1")).toBe(false);
});

test("a code that was used doesn't count as sent any more, one that was refused does", async () => {
  const api = new ApiClient("");
  // A refusal by the service throws before the mark is removed.
  const answers = vi.spyOn(api, "json").mockRejectedValueOnce(new Error("wrong code"));
  rememberKeyUnlockCodeSent("ses_1");
  const unlock = () => unlockKeyBackup({ api }, "1", "123456", "password").catch(() => {});
  await unlock();
  expect(keyUnlockCodeRecentlySent("ses_1")).toBe(true);
  // Whether this backup can be opened doesn't matter: the mark goes as soon as the service has
  // released one, and `unlock` swallows any error.
  answers.mockResolvedValueOnce({ version: 0 });
  await unlock();
  expect(keyUnlockCodeRecentlySent("ses_1")).toBe(false);
});
