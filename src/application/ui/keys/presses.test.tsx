import { cleanup, createEvent, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { ModalDialog } from "../dialogs/dialog";
import "./keys";
import { guardPresses, writeInAnswer } from "./presses";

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

/** Far from the true time, which some events bring along. */
let now = 1e9;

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
  expect(enter(400)).toBe(false);
  expect(enter(600)).toBe(true);
  // A field has an old draft, which Enter would send, also when the first press has added something to it.
  const field = document.body.appendChild(document.createElement("textarea"));
  field.focus();
  writeInAnswer(() => fireEvent.input(field));
  expect(enter(200)).toBe(false);
  // What somebody else fills in is there to be sent.
  fireEvent.input(field);
  expect(enter(200)).toBe(true);
  field.remove();
});

/** What lies at the left edge. */
let there: Element;
let ben: Element;

function send(name: "mouseMove" | "mouseOver" | "mouseDown" | "wheel", clientX: number): void {
  const target = document.elementFromPoint(clientX, 0) ?? document.body;
  const event = createEvent[name](target, { clientX });
  Object.defineProperty(event, "timeStamp", { value: now });
  fireEvent(target, event);
}

function point(x: number, later = 0): void {
  now += later;
  send("mouseOver", x);
  send("mouseMove", x);
}

async function change(next: Element): Promise<void> {
  there = next;
  document.body.append("");
  await new Promise<void>(queueMicrotask);
}

/** How Ben's button comes where the pointer has long been at rest, and whether a press on it counts then. */
const WAYS: [string, () => Promise<unknown>, boolean][] = [
  ["by itself", () => change(ben), false],
  ["under a hand that isn't quite still", () => change(ben).then(() => point(7)), false],
  [
    "long enough ago to be seen",
    () =>
      change(ben)
        .then(() => point(5))
        .then(() => point(5, 500)),
    true,
  ],
  [
    "before the pointer",
    () =>
      change(ben)
        .then(() => point(90))
        .then(() => point(5)),
    true,
  ],
  ["by scrolling", () => Promise.all([send("wheel", 5), change(ben)]), true],
  ["unnoticed, until the press tells of it", () => frame().then(() => (there = ben)), true],
  [
    "for whoever has just pointed there",
    async () => {
      await change(document.body);
      point(90);
      point(5, 1000);
      now += 50;
      await change(ben);
    },
    true,
  ],
];

/** None comes by itself in the middle of a case: it would bring the true time with it. */
const waiting: FrameRequestCallback[] = [];
async function frame(): Promise<void> {
  await new Promise<void>(queueMicrotask);
  for (const draw of waiting.splice(0)) draw(now);
}

test.each(WAYS)("a press on what has come under the pointer %s", async (_, come, counts) => {
  vi.spyOn(window, "requestAnimationFrame").mockImplementation((draw) => waiting.push(draw));
  guardPresses();
  const heard: string[] = [];
  render(
    <>
      <button type="button">Let in Ada</button>
      <button type="button" onClick={() => heard.push("click")} onContextMenu={() => heard.push("menu")}>
        Let in Ben
      </button>
    </>,
  );
  ben = button("Let in Ben");
  there = button("Let in Ada");
  document.elementFromPoint = (x) => (x < 20 ? there : document.body);
  point(90, 10_000);
  point(5);
  now += 5000;
  await come();
  now += 100;
  send("mouseOver", 5);
  send("mouseDown", 5);
  fireEvent.click(ben, { detail: 1 });
  fireEvent.contextMenu(ben, { button: 2 });
  expect(heard).toEqual(counts ? ["click", "menu"] : []);
});
