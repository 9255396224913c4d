import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { StillList } from "./still-list";

afterEach(cleanup);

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
  ["they have pressed something", (element) => fireEvent.click(element)],
])("the order of a list stays while somebody points at it, until %s", (_, end) => {
  const { rerender } = render(list("abc"));
  fireEvent.pointerEnter(screen.getByRole("list"));
  rerender(list("cab"));
  expect(shown()).toBe("abc");
  rerender(list("xcb"));
  expect(shown()).toBe("bcx");
  end(screen.getByText("c"));
  expect(shown()).toBe("xcb");
});
