import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import "./double-press";

afterEach(cleanup);

function Queue() {
  const [waiting, setWaiting] = useState(["Ada", "Ben", "Cleo"]);
  return waiting.map((name) => (
    <button key={name} type="button" onClick={() => setWaiting(waiting.filter((other) => other !== name))}>
      Let in {name}
    </button>
  ));
}

const names = () => screen.getAllByRole("button").map((button) => button.textContent);
const press = (detail: number, target = screen.getAllByRole("button")[0] as HTMLElement) => {
  for (const tell of [fireEvent.mouseDown, fireEvent.click]) tell(target, { detail });
};
const pause = () => new Promise((done) => setTimeout(done, 450));

test("the second press of a double click doesn't reach what the first has put there", () => {
  render(<Queue />);
  press(1);
  press(2);
  expect(names()).toEqual(["Let in Ben", "Let in Cleo"]);
  press(3);
  expect(names()).toEqual(["Let in Cleo"]);
});

test("whoever presses down a list sees what comes, and means it", async () => {
  render(<Queue />);
  press(1);
  await pause();
  press(2);
  expect(names()).toEqual(["Let in Cleo"]);
});

test("a slow double click, or a third, doesn't close the dialog that the first has opened", async () => {
  const { container } = render(<Queue />);
  press(1);
  const close = vi.fn();
  container.addEventListener("click", close);
  await pause();
  press(2, container);
  press(3, container);
  expect(close).not.toHaveBeenCalled();
});
