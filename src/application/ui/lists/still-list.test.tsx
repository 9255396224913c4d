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

test.each<[string, (element: Element) => void]>([
  ["the pointer has left it", (element) => fireEvent.pointerLeave(element)],
  ["the pointer was left lying", () => act(() => vi.advanceTimersByTime(6000))],
])("the order of a list stays while somebody points at it, until %s", (_, end) => {
  vi.useFakeTimers();
  const { rerender } = render(list("abc"));
  fireEvent.pointerMove(screen.getByRole("list"));
  rerender(list("cab"));
  expect(shown()).toBe("abc");
  rerender(list("xcb"));
  expect(shown()).toBe("xbc");
  end(screen.getByText("c"));
  expect(shown()).toBe("xcb");
});
