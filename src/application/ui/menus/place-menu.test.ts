import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { placeMenu } from "./place-menu";

/** An element of which only its place counts. */
function box(left: number, top: number, width: number, height: number): Element {
  const element = document.createElement("div");
  element.getBoundingClientRect = () => new DOMRect(left, top, width, height);
  return element;
}

const menu = box(0, 0, 200, 300);

beforeEach(() => {
  vi.stubGlobal("innerWidth", 1000);
  vi.stubGlobal("innerHeight", 800);
  vi.stubGlobal("visualViewport", null);
});
afterEach(() => {
  vi.unstubAllGlobals();
  document.documentElement.dir = "";
});

describe("in a window of 1000 by 800, a menu of 200 by 300", () => {
  test.each([
    ["under its button", box(100, 50, 80, 30), "start", { top: 86, left: 100 }],
    ["in line with the button's end", box(400, 50, 80, 30), "end", { top: 86, left: 280 }],
    ["above a button at the bottom", box(100, 700, 80, 30), "start", { top: 394, left: 100 }],
    ["inside the window", box(950, 400, 40, 200), "start", { top: 94, left: 792 }],
  ] as const)("opens %s", (_where, anchor, align, place) => {
    expect(placeMenu(anchor, menu, align, null, false)).toEqual(place);
  });

  test.each([
    [
      { x: 300, y: 200 },
      { top: 200, left: 300 },
    ],
    [
      { x: 990, y: 790 },
      { top: 490, left: 790 },
    ],
  ])("opens at the pointer %o", (point, place) => {
    expect(placeMenu(menu, menu, "start", point, false)).toEqual(place);
  });

  test.each([
    [box(100, 100, 180, 32), { top: 94, left: 284 }],
    [box(700, 100, 180, 32), { top: 94, left: 496 }],
  ])("opens beside its item, where there is room", (item, place) => {
    expect(placeMenu(item, menu, "start", null, true)).toEqual(place);
  });

  test("is the mirror image where the language runs from right to left", () => {
    document.documentElement.dir = "rtl";
    expect(placeMenu(box(500, 50, 80, 30), menu, "start", null, false).left).toBe(380);
    expect(placeMenu(menu, menu, "start", { x: 300, y: 200 }, false).left).toBe(100);
    expect(placeMenu(box(500, 100, 180, 32), menu, "start", null, true).left).toBe(296);
    expect(placeMenu(box(100, 100, 180, 32), menu, "start", null, true).left).toBe(284);
  });

  test("keeps to the part that an on-screen keyboard leaves free, but not while zoomed in", () => {
    const viewport = { scale: 1, offsetTop: 100, offsetLeft: 0, width: 1000, height: 400 };
    vi.stubGlobal("visualViewport", viewport);
    expect(placeMenu(box(100, 0, 80, 30), menu, "start", null, false).top).toBe(108);
    viewport.scale = 1.5;
    expect(placeMenu(box(100, 0, 80, 30), menu, "start", null, false).top).toBe(36);
  });
});
