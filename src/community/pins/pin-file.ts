/** Whether a picture may become a pin. */
import { pictureSize } from "../../people/look/decoration-file";

const KB = 1024;

export const PIN_IMAGE_RULES = {
  types: ["image/png", "image/webp", "image/gif"],
  kilobytes: 512,
  minSide: 64,
  maxSide: 512,
} as const;

/** Answers what is wrong with it, or null. */
export async function checkPinImage(file: File): Promise<string | null> {
  // The checks go from cheap to costly: type and size are known at once, and only a file that
  // passes both is read for its width and height.
  const { types, kilobytes, minSide, maxSide } = PIN_IMAGE_RULES;
  if (!types.some((type) => type === file.type)) return "Pins are PNG, WebP or GIF images.";
  // The limit itself is allowed: 512 × 1024 = 524288 bytes pass, one more doesn't.
  if (file.size > kilobytes * KB) return `Pins can be up to ${kilobytes} KB.`;
  const size = await pictureSize(file);
  if (!size) return "That image couldn't be read.";
  const { width, height } = size;
  if (width !== height) return `Pins are square; that image is ${width} × ${height}.`;
  // Both ends count: 64 and 512 pass, 63 and 513 don't. The sides are equal by now, so the width
  // speaks for both.
  if (width >= minSide && width <= maxSide) return null;
  return `Pins are ${minSide} to ${maxSide} pixels square (128 × 128 works well).`;
}
