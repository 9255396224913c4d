/** Where a menu opens: at a point, beside its parent's item, or under its anchor, always inside the visible area. */
import { visibleViewportRect } from "./viewport";

const EDGE = 8;
const ANCHOR_GAP = 6;
const SUBMENU_GAP = 4;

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
  // A menu that has no layout yet measures 0; the assumed size keeps the choice of side and the
  // clamping meaningful.
  const width = box.width || 240;
  const height = box.height || 200;
  // The lower bound wins when the menu is taller than the area: from 0 to 600 with a height of
  // 700, min gives -108 and max gives 8, so the top stays in view.
  const clampTop = (top: number) => Math.max(area.top + EDGE, Math.min(top, area.bottom - height - EDGE));
  const clampLeft = (left: number) => Math.max(area.left + EDGE, Math.min(left, area.right - width - EDGE));

  if (point) {
    // Flips to the other side of the point where there is no room: at y 500 with height 200 and
    // bottom 600, 700 > 592, so it opens at 300.
    return {
      top: clampTop(point.y + height > area.bottom - EDGE ? point.y - height : point.y),
      left: clampLeft(point.x + width > area.right - EDGE ? point.x - width : point.x),
    };
  }
  const near = anchor.getBoundingClientRect();
  if (beside) {
    const fits = near.right + SUBMENU_GAP + width <= area.right - EDGE;
    return {
      top: clampTop(near.top - ANCHOR_GAP),
      left: clampLeft(fits ? near.right + SUBMENU_GAP : near.left - width - SUBMENU_GAP),
    };
  }
  const fits = near.bottom + ANCHOR_GAP + height <= area.bottom - EDGE;
  return {
    top: clampTop(fits ? near.bottom + ANCHOR_GAP : near.top - height - ANCHOR_GAP),
    left: clampLeft(align === "end" ? near.right - width : near.left),
  };
}
