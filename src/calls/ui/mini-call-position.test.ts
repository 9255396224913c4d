import { afterEach, expect, test, vi } from "vitest";
import {
  clampMiniCallPosition,
  loadMiniCallPosition,
  nudgeMiniCallPosition,
  saveMiniCallPosition,
} from "./mini-call-position";

const SIZE = { width: 280, height: 56 };

afterEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
});

test.each([
  [
    { x: 2000, y: 2000 },
    { width: 800, height: 600 },
    { x: 512, y: 536 },
  ],
  [
    { x: -40, y: 20.4 },
    { width: 800, height: 600 },
    { x: 8, y: 20 },
  ],
  // The window is smaller than what it should hold.
  [
    { x: 100, y: 100 },
    { width: 200, height: 50 },
    { x: 8, y: 8 },
  ],
])("at %j in a window of %j it stands at %j", (position, viewport, place) => {
  expect(clampMiniCallPosition(position, SIZE, viewport)).toEqual(place);
});

test("arrow keys move it, with Shift further", () => {
  expect(nudgeMiniCallPosition({ x: 100, y: 100 }, "ArrowLeft", false)).toEqual({ x: 84, y: 100 });
  expect(nudgeMiniCallPosition({ x: 100, y: 100 }, "ArrowDown", true)).toEqual({ x: 100, y: 164 });
  expect(nudgeMiniCallPosition({ x: 100, y: 100 }, "Enter", false)).toBeNull();
});

test("what was stored counts only when it is a place", () => {
  saveMiniCallPosition({ x: 40, y: 50 });
  expect(loadMiniCallPosition()).toEqual({ x: 40, y: 50 });
  for (const stored of ["null", "{", '{"x":1}', '{"x":"1","y":2}', '{"x":1e999,"y":2}', "[1,2]"]) {
    localStorage.setItem("vantro.miniCall.position", stored);
    expect(loadMiniCallPosition(), stored).toBeNull();
  }
});
