/** Where the small call window stands, in pixels from the upper left of what can be seen of the page. */
import { isJsonObject } from "../../../contract/reading/record";

export interface MiniCallPosition {
  x: number;
  y: number;
}

interface Size {
  width: number;
  height: number;
}

const MINI_CALL_MARGIN = 8;
const MINI_CALL_STEP = 16;
const MINI_CALL_BIG_STEP = 64;

const STORAGE_KEY = "vantro.miniCall.position";

export function clampMiniCallPosition(
  position: MiniCallPosition,
  size: Size,
  viewport: Size,
): MiniCallPosition {
  const within = (value: number, room: number) =>
    Math.round(Math.max(MINI_CALL_MARGIN, Math.min(value, room - MINI_CALL_MARGIN)));
  return {
    x: within(position.x, viewport.width - size.width),
    y: within(position.y, viewport.height - size.height),
  };
}

const DIRECTIONS = new Map([
  ["ArrowLeft", { x: -1, y: 0 }],
  ["ArrowRight", { x: 1, y: 0 }],
  ["ArrowUp", { x: 0, y: -1 }],
  ["ArrowDown", { x: 0, y: 1 }],
]);

/** Null for a key that moves nothing. */
export function nudgeMiniCallPosition(
  { x, y }: MiniCallPosition,
  key: string,
  isBig: boolean,
): MiniCallPosition | null {
  const direction = DIRECTIONS.get(key);
  const step = isBig ? MINI_CALL_BIG_STEP : MINI_CALL_STEP;
  return direction ? { x: x + direction.x * step, y: y + direction.y * step } : null;
}

/** Null where the user has never moved it. */
export function loadMiniCallPosition(): MiniCallPosition | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null");
    if (!isJsonObject(stored)) return null;
    const { x, y } = stored;
    return isPlace(x) && isPlace(y) ? { x, y } : null;
  } catch {
    return null;
  }
}

function isPlace(value: unknown): value is number {
  return typeof value === "number" && Number.isFinite(value);
}

export function saveMiniCallPosition(position: MiniCallPosition): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(position));
  } catch {
    // It stands in its usual place the next time.
  }
}
