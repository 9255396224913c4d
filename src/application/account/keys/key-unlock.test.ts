import { afterEach, expect, test, vi } from "vitest";
import { ApiClient } from "../../api/api";
import { keyUnlockCodeRecentlySent, rememberKeyUnlockCodeSent, unlockKeyBackup } from "./key-unlock";

afterEach(() => {
  vi.useRealTimers();
  sessionStorage.clear();
});

test("a code counts as sent for two minutes, and for its own address only", () => {
  vi.useFakeTimers();
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(false);
  rememberKeyUnlockCodeSent("ada@example.test");
  vi.advanceTimersByTime(2 * 60_000 - 1);
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(true);
  expect(keyUnlockCodeRecentlySent("bo@example.test")).toBe(false);
  vi.advanceTimersByTime(1);
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(false);
});

test("a code that was used doesn't count as sent any more, one that was refused does", async () => {
  const api = new ApiClient("");
  const answers = vi.spyOn(api, "json").mockRejectedValueOnce(new Error("wrong code"));
  rememberKeyUnlockCodeSent("ada@example.test");
  const unlock = () => unlockKeyBackup({ api }, "1", "123456", "password").catch(() => {});
  await unlock();
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(true);
  answers.mockResolvedValueOnce({ version: 0 });
  await unlock();
  expect(keyUnlockCodeRecentlySent("ada@example.test")).toBe(false);
});
