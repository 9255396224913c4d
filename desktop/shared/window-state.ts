/** Where the main window opens: where the user left it, on a display that still exists. */

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowState {
  /** The bounds when neither maximised nor minimised. */
  bounds: Rectangle;
  maximized: boolean;
}

export const MINIMUM_SIZE = { width: 960, height: 600 };
const FIRST_SIZE = { width: 1320, height: 860 };

/**
 * Places the window inside the work area that shows most of it; `areas` has the primary display's first.
 * `saved` is whatever the placement file holds: a `WindowState`, a bare rectangle or nothing of use.
 */
export function restoreWindow(saved: unknown, areas: readonly Rectangle[]): WindowState {
  const [primary] = areas;
  if (!primary || !areas.every(isRectangle)) throw new Error("No usable display");
  const state = isRecord(saved) ? saved : {};
  const candidate = state.bounds ?? state;
  const bounds = isRectangle(candidate)
    ? fitInto(mostVisibleArea(candidate, areas, primary), candidate)
    : centreIn(primary);
  return { bounds, maximized: state.maximized === true };
}

function mostVisibleArea(window: Rectangle, areas: readonly Rectangle[], primary: Rectangle): Rectangle {
  let best = primary;
  for (const area of areas) {
    if (overlap(window, area) > overlap(window, best)) best = area;
  }
  return best;
}

function overlap(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x);
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y);
  return Math.max(0, width) * Math.max(0, height);
}

function fitInto(area: Rectangle, window: Rectangle): Rectangle {
  const { width, height } = sizeIn(area, window);
  return rounded({
    x: Math.max(area.x, Math.min(window.x, area.x + area.width - width)),
    y: Math.max(area.y, Math.min(window.y, area.y + area.height - height)),
    width,
    height,
  });
}

function centreIn(area: Rectangle): Rectangle {
  const { width, height } = sizeIn(area, FIRST_SIZE);
  return rounded({
    x: area.x + (area.width - width) / 2,
    y: area.y + (area.height - height) / 2,
    width,
    height,
  });
}

function sizeIn(area: Rectangle, wanted: { width: number; height: number }) {
  return {
    width: Math.min(area.width, Math.max(wanted.width, MINIMUM_SIZE.width)),
    height: Math.min(area.height, Math.max(wanted.height, MINIMUM_SIZE.height)),
  };
}

function rounded({ x, y, width, height }: Rectangle): Rectangle {
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}

function isRectangle(value: unknown): value is Rectangle {
  if (!isRecord(value)) return false;
  const { x, y, width, height } = value;
  return [x, y, width, height].every(Number.isFinite) && Number(width) > 0 && Number(height) > 0;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
