/*
 * Checks where the main window opens for a given saved placement and list of work areas. The table
 * runs from unusable data, which centres the window, to placements that must be enlarged, moved or
 * shrunk to fit a display. The remaining tests cover the maximised flag and the error when the
 * displays themselves are unusable.
 */
import { expect, test } from "vitest";
import { restoreWindow } from "./window-state";

const primary = { x: 0, y: 0, width: 1920, height: 1040 };
const right = { x: 1920, y: 0, width: 2560, height: 1400 };
/**
 * The first size of 1320 by 860, centred on the primary area: (1920 - 1320) / 2 = 300 and (1040 -
 * 860) / 2 = 90.
 */
const first = { x: 300, y: 90, width: 1320, height: 860 };

// A window from 1800 to 2800 shows 120 columns on the primary display and 880 on the right one, so
// it moves to 1920. From 1420 to 2420 it shows 500 on each; only a larger overlap replaces the
// primary, so it stays there and is pushed back to 1920 - 1000 = 920. With no overlap at all the
// primary is kept as well.
test.each([
  ["nothing saved: centred", null, [primary], first],
  ["a damaged file: centred", { bounds: { x: 1, y: 2, width: "3", height: 4 } }, [primary], first],
  ["no width: centred", { bounds: { x: 1, y: 2, width: 0, height: 4 } }, [primary], first],
  [
    "a bare rectangle, raised to the smallest size",
    { x: 10, y: 20, width: 800, height: 500 },
    [primary],
    { x: 10, y: 20, width: 960, height: 600 },
  ],
  [
    "the display that shows most of it",
    { bounds: { x: 1800, y: 100, width: 1000, height: 700 } },
    [primary, right],
    { x: 1920, y: 100, width: 1000, height: 700 },
  ],
  [
    "equal parts on two displays: the primary one",
    { bounds: { x: 1420, y: 100, width: 1000, height: 700 } },
    [primary, right],
    { x: 920, y: 100, width: 1000, height: 700 },
  ],
  [
    "a display that is gone: pushed to the nearest edge",
    { bounds: { x: 5000, y: -900, width: 1000, height: 700 } },
    [primary],
    { x: 920, y: 0, width: 1000, height: 700 },
  ],
  [
    "a small display: filled",
    { bounds: { x: 50, y: 50, width: 1000, height: 700 } },
    [{ x: 0, y: 0, width: 800, height: 600 }],
    { x: 0, y: 0, width: 800, height: 600 },
  ],
  [
    "fractions from scaled displays: rounded",
    { bounds: { x: 10.5, y: 20.4, width: 1000.5, height: 700 } },
    [primary],
    { x: 11, y: 20, width: 1001, height: 700 },
  ],
])("%s", (_case, saved, areas, bounds) => {
  expect(restoreWindow(saved, areas)).toEqual({ bounds, maximized: false });
});

test("only a plain true opens the window maximised", () => {
  expect(restoreWindow({ bounds: first, maximized: true }, [primary]).maximized).toBe(true);
  expect(restoreWindow({ bounds: first, maximized: "true" }, [primary]).maximized).toBe(false);
});

// `test.each` spreads each row into arguments, hence the extra brackets around the list of areas.
// One broken area is enough to throw, even if the primary is sound.
test.each([[[]], [[primary, { ...right, width: Number.NaN }]]])("no usable display (%#)", (areas) => {
  expect(() => restoreWindow(null, areas)).toThrow("No usable display");
});
