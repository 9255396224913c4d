/** Where the picker opens: above its button and in line with its end, or at the lower edge of a phone. */
import type { VisibleArea } from "../application/ui/viewport";

const EDGE = 8;
const TALLEST = 460;
const WIDTH = 380;

export interface PickerPlace {
  top: number;
  left: number;
  width: number;
  height: number;
}

export function placePicker(
  button: Pick<DOMRect, "top" | "left" | "right">,
  area: VisibleArea,
  isPhone: boolean,
  isMirrored = false,
): PickerPlace {
  const widest = area.width - 2 * EDGE;
  const width = isPhone ? widest : Math.min(WIDTH, widest);
  const inEdges = Math.min(TALLEST, area.height - 2 * EDGE);
  const start = isMirrored ? button.left : button.right - width;
  const left = Math.max(area.left + EDGE, Math.min(start, area.right - width - EDGE));
  if (isPhone) return { top: area.bottom - inEdges - EDGE, left, width, height: inEdges };
  const height = Math.max(0, Math.min(inEdges, button.top - area.top - 2 * EDGE));
  return { top: Math.max(area.top + EDGE, button.top - height - EDGE), left, width, height };
}
