/** How large the pictures of people and communities may be: everybody who meets them has to draw them. */
import { fillsMemory, type PictureSize } from "./picture-size";

/** In pixels. */
const LONGEST_SIDES = {
  /** Many of them are on the screen at once. */
  face: 1024,
  emoji: 1024,
  banner: 2048,
  /** Read by one person. */
  proof: 16_384,
} as const;
export type PictureUse = keyof typeof LONGEST_SIDES;

/** What the page still draws where a service has let more through. */
const LONGEST_SHOWN = 4096;

export function isShownSize(size: PictureSize): boolean {
  return Math.max(size.width, size.height) <= LONGEST_SHOWN && !fillsMemory(size);
}

/** What is wrong with it, in words for whoever chose it. Null for a good one. */
export function pictureFault(size: PictureSize, use: PictureUse): string | null {
  const longest = LONGEST_SIDES[use];
  if (Math.max(size.width, size.height) > longest) return `That picture is larger than ${longest} pixels.`;
  if (!fillsMemory(size)) return null;
  return size.frames > 1 ? "That animation has too many frames." : "That picture has too many pixels.";
}
