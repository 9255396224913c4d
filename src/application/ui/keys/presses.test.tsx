import { cleanup, createEvent, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { ModalDialog } from "../dialogs/dialog";
import "./keys";
import { guardPresses } from "./presses";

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

let now = 1000;

/** So long after the last press, and so far beside it. */
function click(element: Element, later: number, clientX = 0): void {
  now += later;
  const press = createEvent.mouseDown(element, { clientX });
  Object.defineProperty(press, "timeStamp", { value: now });
  fireEvent(element, press);
  fireEvent.click(element, { clientX, detail: 1 });
}

afterEach(cleanup);

const button = (name: string) => screen.getByRole("button", { name });

test("the second of two quick clicks doesn't reach what the first has put there", () => {
  guardPresses();
  render(<Queue />);
  click(button("Let in Ada"), 1000);
  click(button("Let in Ben"), 200, 4);
  click(button("Let in Ben"), 200);
  button("Let in Ben");
  click(button("Let in Ben"), 200);
  expect(screen.queryByRole("button", { name: "Let in Ben" })).toBeNull();

  click(button("Plans"), 1000);
  const beside = screen.getByRole("dialog").parentElement ?? document.body;
  click(beside, 200);
  screen.getByRole("dialog");
  // Somebody quick has gone on to another place.
  click(beside, 100, 40);
  expect(screen.queryByRole("dialog")).toBeNull();

  // Beside the dialog, the first click has only closed it.
  click(button("Plans"), 100, 40);
  screen.getByRole("dialog");
  click(screen.getByRole("dialog").parentElement ?? document.body, 1000);
  expect(screen.queryByRole("dialog")).toBeNull();

  // A row that has moved under the pointer hears of no double click either.
  const heard = vi.fn();
  document.body.addEventListener("dblclick", heard);
  click(button("Plans"), 1000);
  click(document.body, 200);
  fireEvent.doubleClick(document.body);
  expect(heard).not.toHaveBeenCalled();
  click(document.body, 1000);
  click(document.body, 200);
  fireEvent.doubleClick(document.body);
  expect(heard).toHaveBeenCalledOnce();

  // Keys and programs press without a mouse.
  click(button("Plans"), 1000);
  click(document.body, 200);
  fireEvent.click(button("Plans"), { detail: 0 });
  screen.getByRole("dialog");
});

test("a key that is held down or pressed twice doesn't answer the question that it has brought up", () => {
  guardPresses();
  render(<Queue />);
  const enter = (later: number, repeat = false) => {
    now += later;
    const press = createEvent.keyDown(document.activeElement ?? document.body, { key: "Enter", repeat });
    Object.defineProperty(press, "timeStamp", { value: now });
    return fireEvent(document.activeElement ?? document.body, press);
  };
  button("Plans").focus();
  enter(1000);
  expect(enter(600, true)).toBe(true);
  fireEvent.click(button("Plans"));
  expect(enter(50, true)).toBe(false);
  // Nor one that is pressed twice, until there was time to see it.
  button("Plans").focus();
  enter(1000);
  screen.getByRole<HTMLElement>("dialog").querySelector("button")?.focus();
  expect(enter(200)).toBe(false);
  expect(enter(400)).toBe(true);
  // A field has an old draft, which Enter would send.
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  expect(enter(200)).toBe(false);
  expect(enter(400)).toBe(true);
  field.remove();
});

/** The pointer rests at one point, where one control makes room for the next. Answers what that one hears of a press. */
function pressAfter(moved: Event["type"] | null, wait: number): string[] {
  const heard: string[] = [];
  render(
    <>
      <button type="button">Let in Ada</button>
      <button type="button" onClick={() => heard.push("click")} onContextMenu={() => heard.push("menu")}>
        Let in Ben
      </button>
    </>,
  );
  const [before, next] = screen.getAllByRole("button");
  now += 10_000;
  const send = (element: Element | undefined, name: "mouseMove" | "mouseOver" | "mouseDown" | "wheel") => {
    if (!element) return;
    const event = createEvent[name](element, { clientX: name === "wheel" ? 0 : 5, clientY: 5 });
    Object.defineProperty(event, "timeStamp", { value: now });
    fireEvent(element, event);
  };
  send(before, "mouseMove");
  send(before, "mouseOver");
  now += 5000;
  if (moved === "wheel") send(before, "wheel");
  send(next, "mouseOver");
  now += wait;
  send(next, "mouseDown");
  fireEvent.click(next ?? document.body, { detail: 1 });
  fireEvent.contextMenu(next ?? document.body, { button: 2 });
  cleanup();
  return heard;
}

test("what has just come under a pointer at rest takes no press until it could be seen", () => {
  guardPresses();
  expect(pressAfter(null, 200)).toEqual([]);
  expect(pressAfter(null, 700)).toEqual(["click", "menu"]);
  // By their own scrolling.
  expect(pressAfter("wheel", 200)).toEqual(["click", "menu"]);
});
