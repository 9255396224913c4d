/*
 * The tests render the full-page screens and check what they say. The table covers a known refusal
 * code, an unknown one and a failed start, each with the one button that leads on.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { SignedOutScreen, UnsupportedBrowserScreen } from "./status-screens";

afterEach(cleanup);

// "constructor" is a name that every plain object inherits. Looked up in an object literal it
// would find a function; here it has to get the general text.
test.each([
  [{ reason: "unknown_device" }, "Signed out", /^The server no longer knows this computer/, /^Link this/],
  [
    { reason: "constructor" },
    "Signed out",
    "This computer is no longer linked to your account.",
    /^Link this/,
  ],
  [{ message: "The disk is full." }, "Vantro couldn't start", "The disk is full.", "Try again"],
])("%o tells what happened and how to go on", async (why, title, text, button) => {
  const onLinkAgain = vi.fn();
  render(<SignedOutScreen {...why} onLinkAgain={onLinkAgain} />);
  screen.getByRole("heading", { level: 1, name: title });
  screen.getByText(text);
  await userEvent.click(screen.getByRole("button", { name: button }));
  expect(onLinkAgain).toHaveBeenCalledOnce();
});

test("a browser that lacks something learns what", () => {
  render(<UnsupportedBrowserScreen missing={["IndexedDB storage", "WebSockets"]} />);
  screen.getByText(/It needs IndexedDB storage, WebSockets\.$/);
});
