/*
 * Drives the rendered shortcuts page by mouse and keyboard to show that Tab and Shift+Tab end a
 * recording, let the focus move on and store no binding.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { getPreferences } from "../application/preferences/prefs";
import { renderSignedIn } from "../testing/signed-in";
import ShortcutsPage from "./shortcuts-page";

test("the keys that lead on are no shortcut, and leave its recording", async () => {
  await renderSignedIn(<ShortcutsPage title="Shortcuts" />);
  const [first, second] = ["Previous conversation", "Next conversation"].map((label) =>
    screen.getByRole("button", { name: new RegExp(`^${label}: `) }),
  );
  await userEvent.click(second as HTMLElement);
  await userEvent.tab({ shift: true });
  expect(screen.queryByText("Press keys…")).toBeNull();
  expect(document.activeElement).not.toBe(second);
  await userEvent.click(first as HTMLElement);
  await userEvent.tab();
  expect(screen.queryByText("Press keys…")).toBeNull();
  // An empty object means that neither key became an override; a recorded one would stand here
  // under its shortcut's id.
  expect(getPreferences().keybinds).toEqual({});
});
