import { fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { updatePreferences } from "../application/preferences/prefs";
import { renderSignedIn } from "../testing/signed-in";
import { useShortcuts } from "./use-shortcuts";

const openDialog = vi.fn();

function Page() {
  useShortcuts({ orgId: null, openDialog }, () => {});
  return <textarea />;
}

test("what writes a letter is no shortcut where somebody writes", async () => {
  updatePreferences({ keybinds: { showShortcuts: "Shift+M" } });
  await renderSignedIn(<Page />);
  const field = screen.getByRole("textbox");
  fireEvent.keyDown(field, { key: "M", code: "KeyM", shiftKey: true });
  expect(openDialog).not.toHaveBeenCalled();
  fireEvent.keyDown(field, { key: "k", code: "KeyK", ctrlKey: true });
  expect(openDialog).toHaveBeenLastCalledWith({ kind: "search" });
  fireEvent.keyDown(document.body, { key: "M", code: "KeyM", shiftKey: true });
  expect(openDialog).toHaveBeenLastCalledWith({ kind: "shortcuts" });
});

test("outside a call, the keys that mute are left to others", async () => {
  await renderSignedIn(<Page />);
  // Answers whether nobody has taken the key.
  expect(fireEvent.keyDown(document.body, { key: "M", code: "KeyM", ctrlKey: true, shiftKey: true })).toBe(
    true,
  );
  expect(fireEvent.keyDown(document.body, { key: "k", code: "KeyK", ctrlKey: true })).toBe(false);
});
