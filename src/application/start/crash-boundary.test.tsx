/*
 * Draws a component that always throws inside the boundary, and checks that the person gets
 * general words and a button that loads the page anew.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { CrashBoundary } from "./crash-boundary";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function Broken(): never {
  throw new Error("Failed to fetch dynamically imported module");
}

test("a screen that can't be drawn leaves words and a way on, not a blank window", async () => {
  // React logs an error that a boundary catches, which would only clutter the test's output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const reload = vi.spyOn(window.location, "reload").mockImplementation(() => {});
  render(
    <CrashBoundary>
      <Broken />
    </CrashBoundary>,
  );
  // The error's own words are for developers.
  screen.getByText("Something went wrong. Try again.");
  // Drawing again wouldn't fetch the code again, so the button has to reload.
  await userEvent.click(screen.getByRole("button", { name: "Try again" }));
  expect(reload).toHaveBeenCalledOnce();
});
