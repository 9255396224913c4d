import { cleanup, createEvent, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import "./keys";
import { watchSliding } from "./slid-under";

afterEach(cleanup);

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
  let now = performance.now() + 10_000;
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
  watchSliding();
  expect(pressAfter(null, 200)).toEqual([]);
  expect(pressAfter(null, 700)).toEqual(["click", "menu"]);
  // By their own scrolling.
  expect(pressAfter("wheel", 200)).toEqual(["click", "menu"]);
});
