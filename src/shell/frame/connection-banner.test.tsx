import { act, screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Connection } from "../../application/state/app-state";
import { renderSignedIn } from "../../testing/signed-in";
import { ConnectionBanner } from "./connection-banner";

test("the banner waits for trouble that lasts, stays while its kind changes, and goes at once", async () => {
  const { state } = await renderSignedIn(<ConnectionBanner />, { state: { connection: "online" } });
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const shownAfter = (connection: Connection, wait: number) => {
    act(() => state.update((current) => ({ ...current, connection })));
    act(() => void vi.advanceTimersByTime(wait));
    return screen.queryByRole("status")?.textContent ?? "";
  };
  expect(shownAfter("offline", 1400)).toBe("");
  expect(shownAfter("reconnecting", 1400)).toBe("");
  expect(shownAfter("offline", 1600)).toContain("You're offline.");
  expect(shownAfter("reconnecting", 0)).toContain("Reconnecting…");
  expect(shownAfter("online", 0)).toBe("");
  expect(shownAfter("offline", 0)).toBe("");
});
