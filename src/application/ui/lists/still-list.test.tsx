import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { StillList } from "./still-list";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const list = (names: string) => (
  <StillList>
    {[...names].map((name) => (
      <span key={name}>{name}</span>
    ))}
  </StillList>
);
const shown = () =>
  screen
    .getAllByRole("listitem")
    .map(({ textContent }) => textContent)
    .join("");

test.each([
  ["on its way there", document.body, 500],
  ["to press something there", null, 5000],
])("the order of a list stays while a hand is %s, but not for one that was left lying", (_, place, rest) => {
  vi.useFakeTimers();
  const { rerender } = render(list("abc"));
  fireEvent.pointerMove(place ?? screen.getByRole("list"));
  rerender(list("cab"));
  expect(shown()).toBe("abc");
  rerender(list("xcb"));
  expect(shown()).toBe("xbc");
  act(() => vi.advanceTimersByTime(rest - 1));
  expect(shown()).toBe("xbc");
  act(() => vi.advanceTimersByTime(1));
  expect(shown()).toBe("xcb");
});
