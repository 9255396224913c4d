/** Where a menu opens: at a point, beside its parent's item, or under its anchor, always inside the visible area. */
import { isRightToLeft, visibleViewportRect } from "../viewport";

const EDGE = 8;
const ANCHOR_GAP = 6;
const SUBMENU_GAP = 4;
/** Lines the first item of a submenu up with the item that it belongs to. */
const SUBMENU_RISE = 6;

export interface MenuPoint {
  x: number;
  y: number;
}

export function placeMenu(
  anchor: Element,
  menu: Element,
  align: "start" | "end",
  point: MenuPoint | null,
  beside: boolean,
): { top: number; left: number } {
  const area = visibleViewportRect();
  const box = menu.getBoundingClientRect();
  const width = box.width || 240;
  const height = box.height || 200;
  const clampTop = (top: number) => Math.max(area.top + EDGE, Math.min(top, area.bottom - height - EDGE));
  const clampLeft = (left: number) => Math.max(area.left + EDGE, Math.min(left, area.right - width - EDGE));
  // A page that runs from right to left is placed as its mirror image, and the result mirrored back.
  const mirrored = isRightToLeft();
  const mirror = (x: number) => (mirrored ? area.left + area.right - x : x);
  const placed = (top: number, left: number) => {
    const clamped = clampLeft(left);
    return { top: clampTop(top), left: mirrored ? mirror(clamped + width) : clamped };
  };

  if (point) {
    const x = mirror(point.x);
    return placed(
      point.y + height > area.bottom - EDGE ? point.y - height : point.y,
      x + width > area.right - EDGE ? x - width : x,
    );
  }
  const near = anchor.getBoundingClientRect();
  const left = mirror(mirrored ? near.right : near.left);
  const right = left + near.width;
  if (beside) {
    const fits = right + SUBMENU_GAP + width <= area.right - EDGE;
    return placed(near.top - SUBMENU_RISE, fits ? right + SUBMENU_GAP : left - width - SUBMENU_GAP);
  }
  const fits = near.bottom + ANCHOR_GAP + height <= area.bottom - EDGE;
  return placed(
    fits ? near.bottom + ANCHOR_GAP : near.top - height - ANCHOR_GAP,
    align === "end" ? right - width : left,
  );
}
