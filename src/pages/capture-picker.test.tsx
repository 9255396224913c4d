/*
 * Renders the picker with a fake host and follows a choice from the offered sources to the one
 * answer that the host gets. The second test covers a host without sources, where cancelling must
 * still work.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { ScreenSharePicker } from "./capture-picker";
import { installFakeDesktop } from "./testing/fake-desktop";

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

const SOURCES = [
  { id: "screen:0", name: "Entire screen", thumbnail: "data:,", displayId: "7" },
  { id: "window:2", name: "Notes", thumbnail: "data:,", displayId: "" },
];

test("one screen or window is chosen and shared", async () => {
  const { desktop } = installFakeDesktop({ captureSources: async () => SOURCES });
  render(<ScreenSharePicker />);
  // The display number is part of the button's name, so this waits for the sources and checks that
  // label too.
  const screenButton = await screen.findByRole("button", { name: "Entire screen Display 7" });
  const windowButton = screen.getByRole("button", { name: "Notes" });
  const share = screen.getByRole<HTMLButtonElement>("button", { name: "Share selected" });
  // Nothing is chosen at first, so nothing can be shared.
  expect(share.disabled).toBe(true);
  await userEvent.click(screenButton);
  // The second click takes the place of the first: one id is kept, not a list.
  await userEvent.click(windowButton);
  expect([screenButton, windowButton].map((button) => button.getAttribute("aria-pressed"))).toEqual([
    "false",
    "true",
  ]);
  await userEvent.click(share);
  expect(desktop.chooseCapture).toHaveBeenCalledExactlyOnceWith("window:2");
});

// A rejected request and an empty list take different ways through the picker but end in the same
// alert.
test.each([
  ["refuses", () => Promise.reject(new Error("Unauthorized"))],
  ["has nothing", async () => []],
])("a host that %s leaves only the way back", async (_what, captureSources) => {
  const { desktop } = installFakeDesktop({ captureSources });
  render(<ScreenSharePicker />);
  expect((await screen.findByRole("alert")).textContent).toBe("No screens or windows are available.");
  await userEvent.click(screen.getByRole("button", { name: "Cancel" }));
  await userEvent.keyboard("{Escape}");
  // The button and the Escape key each send null, which is the answer for sharing nothing.
  expect(vi.mocked(desktop.chooseCapture).mock.calls).toEqual([[null], [null]]);
});
