import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { ModalDialog } from "./dialogs/dialog";
import { keepDoubleClicksInPlace } from "./double-clicks";

function Queue() {
  const [waiting, setWaiting] = useState(["Ada", "Ben"]);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      {waiting.map((name) => (
        <button
          key={name}
          type="button"
          onClick={() => setWaiting(waiting.filter((other) => other !== name))}
        >
          Let in {name}
        </button>
      ))}
      <button type="button" onClick={() => setOpen(true)}>
        Plans
      </button>
      {isOpen && (
        <ModalDialog title="Plans" onClose={() => setOpen(false)}>
          Water the beans
        </ModalDialog>
      )}
    </>
  );
}

function click(element: Element, detail: number): void {
  fireEvent.mouseDown(element, { detail });
  fireEvent.click(element, { detail });
}

afterEach(cleanup);

const button = (name: string) => screen.getByRole("button", { name });

test("the second of two quick clicks doesn't reach what the first has put there", () => {
  keepDoubleClicksInPlace();
  render(<Queue />);
  click(button("Let in Ada"), 1);
  click(button("Let in Ben"), 2);
  click(button("Let in Ben"), 1);
  expect(screen.queryByRole("button", { name: "Let in Ben" })).toBeNull();

  click(button("Plans"), 1);
  const beside = screen.getByRole("dialog").parentElement ?? document.body;
  click(beside, 2);
  screen.getByRole("dialog");
  click(beside, 1);
  expect(screen.queryByRole("dialog")).toBeNull();

  // A row that has moved under the pointer hears of no double click either.
  const heard = vi.fn();
  document.body.addEventListener("dblclick", heard);
  click(button("Plans"), 1);
  click(document.body, 2);
  fireEvent.doubleClick(document.body);
  expect(heard).not.toHaveBeenCalled();
  click(document.body, 1);
  click(document.body, 2);
  fireEvent.doubleClick(document.body);
  expect(heard).toHaveBeenCalledOnce();
});

test("a key that is held down doesn't answer the question that it has brought up", () => {
  keepDoubleClicksInPlace();
  render(<Queue />);
  const enter = (repeat: boolean) =>
    fireEvent.keyDown(document.activeElement ?? document.body, { key: "Enter", repeat });
  button("Plans").focus();
  enter(false);
  expect(enter(true)).toBe(true);
  fireEvent.click(button("Plans"));
  expect(enter(true)).toBe(false);
  expect(enter(false)).toBe(true);
});
