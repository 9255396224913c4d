/*
 * Checks how key presses become combinations, how these find their shortcut under the user's own
 * bindings, and which may be chosen and how they are labelled.
 */
import { expect, test } from "vitest";
import { comboFromKeyEvent, comboKeyLabels, isAcceptableCombo, shortcutForCombo } from "./shortcuts";

/**
 * Modifiers are found by searching the text, so "alt shift" holds both.
 */
const press = (key: string, code: string, held: string) => ({
  key,
  code,
  metaKey: held.includes("meta"),
  ctrlKey: held.includes("ctrl"),
  altKey: held.includes("alt"),
  shiftKey: held.includes("shift"),
});

// On Apple's keyboards Ctrl isn't "Mod" and is left out, hence the bare "K" in the second row.
test.each([
  ["k", "KeyK", "ctrl", false, "Mod+K"],
  ["k", "KeyK", "ctrl", true, "K"],
  ["k", "KeyK", "meta", true, "Mod+K"],
  ["å", "KeyA", "alt shift", true, "Alt+Shift+A"],
  ["л", "KeyK", "ctrl", false, "Mod+K"],
  [" ", "Space", "ctrl", false, "Mod+Space"],
  ["Shift", "ShiftLeft", "shift", false, null],
])("%j with %s and %s (Apple: %s) is %s", (key, code, held, apple, expected) => {
  expect(comboFromKeyEvent(press(key, code, held), apple)).toBe(expected);
});

test("a shortcut can be moved and turned off, and the first of two wins", () => {
  expect(shortcutForCombo({}, "Mod+K")).toBe("search");
  expect(shortcutForCombo({ search: "" }, "Mod+K")).toBeNull();
  expect(shortcutForCombo({ toggleMute: "Mod+K" }, "Mod+K")).toBe("search");
  expect(shortcutForCombo({ search: "" }, "")).toBeNull();
});

test("what can be chosen and how it reads", () => {
  const combos = ["F5", "Mod+K", "Shift++", "K", "+"];
  // "Shift++" passes because something stands before a plus sign; in "+" nothing does.
  expect(combos.map(isAcceptableCombo)).toEqual([true, true, true, false, false]);
  expect(comboKeyLabels("Mod+Alt+ArrowUp", false)).toEqual(["Ctrl", "Alt", "↑"]);
  expect(comboKeyLabels("Mod++", true)).toEqual(["⌘", "+"]);
  expect(comboKeyLabels("")).toEqual([]);
});
