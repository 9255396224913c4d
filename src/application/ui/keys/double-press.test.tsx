import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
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

test("the second press of a double click doesn't reach what the first has put there", () => {
  render(<Queue />);
  const names = () => screen.getAllByRole("button").map((button) => button.textContent);
  const press = (detail: number) => {
    const [first] = screen.getAllByRole("button");
    for (const tell of [fireEvent.mouseDown, fireEvent.click]) tell(first as HTMLElement, { detail });
  };
  press(1);
  press(2);
  expect(names()).toEqual(["Let in Ben", "Let in Cleo"]);
  press(3);
  expect(names()).toEqual(["Let in Cleo"]);
});

test("whoever presses down a list sees what comes, and means it", async () => {
  render(<Queue />);
  for (const detail of [1, 2]) {
    const [first] = screen.getAllByRole("button");
    for (const tell of [fireEvent.mouseDown, fireEvent.click]) tell(first as HTMLElement, { detail });
    await new Promise((done) => setTimeout(done, 450));
  }
  expect(screen.getAllByRole("button")).toHaveLength(1);
});
