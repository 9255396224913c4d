import { render } from "@testing-library/react";
import { expect, it } from "vitest";
import { CharacterMeter } from "./character-meter";

it.each([
  ["a".repeat(89), null],
  ["a".repeat(90), "90 / 100"],
  // Eleven code units each, and one character to whoever writes.
  ["👨‍👩‍👧‍👦".repeat(20), null],
  ["a".repeat(101), "101 / 100 · 1 character too long"],
])("shows the room that is left when it matters", (text, shown) => {
  const { container, unmount } = render(<CharacterMeter text={text} limit={100} />);
  expect(container.textContent || null).toBe(shown);
  unmount();
});
