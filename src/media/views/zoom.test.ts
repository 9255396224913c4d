/*
 * Checks the pure arithmetic of zooming with one view and one photo of round sizes, so that each
 * expected number can be worked out by hand.
 */
import { expect, test } from "vitest";
import { centreOf, clampScale, scaleOf, scrollTo } from "./zoom";

const VIEW = { width: 1000, height: 500 };
const PHOTO = { width: 4000, height: 1000 };

test("a picture is shrunk to the window, but never made larger by itself", () => {
  expect(scaleOf("fit", PHOTO, VIEW)).toBe(0.25);
  expect(scaleOf("fit", { width: 500, height: 2000 }, VIEW)).toBe(0.25);
  expect(scaleOf("width", { width: 2000, height: 9000 }, VIEW)).toBe(0.5);
  expect(scaleOf("fit", { width: 20, height: 20 }, VIEW)).toBe(1);
});

test("the user's own scale ends at four times, and where the whole picture is seen", () => {
  expect(clampScale(9, PHOTO, VIEW)).toBe(4);
  expect(clampScale(0.001, PHOTO, VIEW)).toBe(0.05);
  expect(clampScale(0.001, { width: 100_000, height: 100 }, VIEW)).toBe(0.01);
});

// At 0.25 the photo is 250 high in a view of 500, with 125 free above it, so the middle is (250 -
// 125) / 0.25 = 500. At full size, 500 - 250 scrolls to 250.
test("what is in the middle stays there, also when the picture was smaller than the window", () => {
  const centre = centreOf({ left: 0, top: 0 }, PHOTO, VIEW, 0.25);
  expect(centre).toEqual({ left: 2000, top: 500 });
  const zoomed = scrollTo(centre, PHOTO, VIEW, 1);
  expect(zoomed).toEqual({ left: 1500, top: 250 });
  expect(centreOf(zoomed, PHOTO, VIEW, 1)).toEqual(centre);
});
