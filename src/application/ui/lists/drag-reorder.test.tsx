/*
 * Plays three mouse presses on one mounted list and counts what reaches its click and drop
 * handlers; what one press leaves behind bears on the next.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { useDragReorder } from "./drag-reorder";

function List({ onDrop, onOpen }: { onDrop: () => void; onOpen: () => void }) {
  const list = useRef<HTMLDivElement>(null);
  useDragReorder(list, onDrop);
  return (
    <div ref={list}>
      <button type="button" data-drag="one" onClick={onOpen}>
        One
      </button>
    </div>
  );
}

test("a click opens the item, and a drag that is given up with Escape over it does not", async () => {
  // Each step of a drag asks this; null leaves it without a target.
  document.elementFromPoint = () => null;
  const onDrop = vi.fn();
  const onOpen = vi.fn();
  render(<List onDrop={onDrop} onOpen={onOpen} />);
  onTestFinished(cleanup);
  const item = screen.getByRole("button", { name: "One" });
  const mouse = { pointerId: 1, pointerType: "mouse", button: 0 };
  const press = (way: number, buttons = 1) => {
    fireEvent.pointerDown(item, { ...mouse, clientX: 0, clientY: 0 });
    fireEvent.pointerMove(item, { ...mouse, buttons, clientX: way, clientY: 0 });
  };
  const letGo = () => {
    fireEvent.pointerUp(item, mouse);
    fireEvent.click(item);
  };

  // A way of 6 just reaches the mouse threshold, so the ghost appears.
  press(6);
  expect(document.querySelector(".drag-ghost")).not.toBeNull();
  fireEvent.keyDown(item, { key: "Escape" });
  expect(document.querySelector(".drag-ghost")).toBeNull();
  letGo();
  expect([onOpen, onDrop].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);

  // Clicks pass again only after a timer set by the pointerup; without this wait the next click
  // would still be swallowed.
  await new Promise((done) => setTimeout(done));
  press(5);
  letGo();
  expect(onOpen).toHaveBeenCalledOnce();
  // No button is held during this move, so even 500 pixels begin no drag.
  press(500, 0);
  letGo();
  expect(onOpen).toHaveBeenCalledTimes(2);
});
