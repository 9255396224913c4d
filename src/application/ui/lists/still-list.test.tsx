import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { StillList } from "./still-list";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const list = (...names: string[]) => (
  <>
    <input aria-label="Message" />
    <StillList past={(name) => `Ben has answered ${name}`} empty={<p>No one is waiting.</p>}>
      {names.map((name) => (
        <button key={name} type="button">
          Let in {name}
        </button>
      ))}
    </StillList>
  </>
);
const shown = () => screen.getAllByRole("listitem").map((row) => row.textContent);
const row = (name: string) => screen.getByRole("button", { name: `Let in ${name}` });

let x = 0;
const pointAt = (element: Element) => {
  x += 1;
  fireEvent.mouseMove(element, { clientX: x });
};

/** Whatever ends it, the list catches up at once. */
test.each<[string, () => void]>([
  ["the pointer leaves it", () => fireEvent.mouseOver(document.body)],
  ["the pointer leaves the window", () => fireEvent.mouseOut(document.body, { relatedTarget: null })],
  ["they type elsewhere", () => fireEvent.keyDown(screen.getByRole("textbox"), { key: "a" })],
  ["the hand has left the mouse", () => vi.advanceTimersByTime(60_000)],
])("a list keeps still while somebody points at it, until %s", (_, leave) => {
  vi.useFakeTimers();
  const { rerender } = render(list("Ada", "Cleo"));
  pointAt(row("Cleo"));
  rerender(list("Dan", "Cleo"));
  expect(shown()).toEqual(["Let in AdaBen has answered Ada", "Let in Cleo"]);
  expect(row("Ada").closest("[inert]")).not.toBeNull();
  rerender(list());
  expect(shown()).toHaveLength(2);
  rerender(list("Dan", "Cleo"));
  act(leave);
  expect(shown()).toEqual(["Let in Dan", "Let in Cleo"]);
});

test("what somebody has settled themselves leaves the list at once", () => {
  const { rerender } = render(list("Eve", "Fay"));
  pointAt(row("Eve"));
  fireEvent.click(row("Eve"));
  rerender(list("Fay"));
  expect(shown()).toEqual(["Let in Fay"]);
});
