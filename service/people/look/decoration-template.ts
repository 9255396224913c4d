/** The picture on which people draw a decoration: a faint ring where the face will be, and nothing else. */
import { drawPng } from "../../png";

const SIDE = 512;
/** The face is the middle circle, as large as an avatar beside its decoration. */
const RADIUS = SIDE / 2.4;
const [RED, GREEN, BLUE] = [124, 132, 140];

let template: Buffer | undefined;

export function decorationTemplate(): Buffer {
  template ??= drawPng(SIDE, (x, y) => {
    const distance = Math.abs(Math.hypot(x - SIDE / 2, y - SIDE / 2) - RADIUS);
    return [RED, GREEN, BLUE, Math.round(Math.max(0, 1 - distance / 2) * 255)];
  });
  return template;
}
