import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { moveThroughRadios } from "./radio-keys";

afterEach(() => {
  cleanup();
  document.documentElement.dir = "";
});

test.each([
  ["ltr", "{ArrowDown}{ArrowRight}", "Cocoa"],
  ["ltr", "{ArrowUp}", "Cocoa"],
  ["ltr", "{ArrowDown}{ArrowDown}{ArrowDown}", "Tea"],
  ["rtl", "{ArrowLeft}", "Coffee"],
])("%s: %s leads from the first answer to %s", async (dir, keys, name) => {
  document.documentElement.dir = dir;
  render(
    <div role="radiogroup">
      {["Tea", "Coffee", "Cocoa"].map((drink) => (
        // biome-ignore lint/a11y/useSemanticElements: as where an answer can be taken back
        <button key={drink} type="button" role="radio" aria-checked={false} onKeyDown={moveThroughRadios}>
          {drink}
        </button>
      ))}
    </div>,
  );
  screen.getByRole("radio", { name: "Tea" }).focus();
  await userEvent.keyboard(keys);
  expect(document.activeElement?.textContent).toBe(name);
});
