import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { useRadioKeys } from "./radio-keys";

afterEach(() => {
  cleanup();
  document.documentElement.dir = "";
});

const DRINKS = ["Tea", "Coffee", "Cocoa"];

function Drinks({ chosen }: { chosen?: string }) {
  const radioKeys = useRadioKeys(DRINKS, chosen);
  return (
    <>
      <button type="button">Before</button>
      <div role="radiogroup">
        {DRINKS.map((drink) => (
          // biome-ignore lint/a11y/useSemanticElements: as where an answer can be taken back
          <button
            key={drink}
            type="button"
            role="radio"
            aria-checked={drink === chosen}
            {...radioKeys(drink)}
          >
            {drink}
          </button>
        ))}
      </div>
      <button type="button">After</button>
    </>
  );
}

const focused = () => document.activeElement?.textContent;

test.each([
  ["ltr", "{ArrowDown}{ArrowRight}", "Cocoa"],
  ["ltr", "{ArrowUp}", "Cocoa"],
  ["ltr", "{ArrowDown}{ArrowDown}{ArrowDown}", "Tea"],
  ["rtl", "{ArrowLeft}", "Coffee"],
])("%s: %s leads from the first answer to %s", async (dir, keys, name) => {
  document.documentElement.dir = dir;
  render(<Drinks />);
  screen.getByRole("radio", { name: "Tea" }).focus();
  await userEvent.keyboard(keys);
  expect(focused()).toBe(name);
});

test.each(DRINKS)(
  "Tab comes to %s if it is chosen, and leaves from wherever the arrow keys lead",
  async (chosen) => {
    render(<Drinks chosen={chosen} />);
    for (const arrows of ["{ArrowDown}", "{ArrowDown>2/}", "{ArrowDown>3/}"]) {
      screen.getByRole("button", { name: "Before" }).focus();
      for (const [shift, next] of [
        [false, "After"],
        [true, "Before"],
      ] as const) {
        await userEvent.tab({ shift });
        expect(focused()).toBe(chosen);
        await userEvent.keyboard(arrows);
        await userEvent.tab({ shift });
        expect(focused()).toBe(next);
      }
    }
  },
);
