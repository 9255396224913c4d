/** Chosen pictures, made ready to be a community's icon or banner. */
import { pictureFault } from "../../../contract/pictures/picture-rules";
import { ReadableError } from "../../application/readable-error";
import { readPictureSize } from "../picture-size";
import { fitImageToJpeg } from "./fit-image";

const KB = 1024;
const MB = 1024 * KB;

export function prepareIconImage(file: File): Promise<Uint8Array> {
  const tooLarge = "That image is too detailed to fit 512 KB. Try another one.";
  return fitImageToJpeg(file, 512, 512, 512 * KB, tooLarge);
}

export function prepareBannerImage(file: File): Promise<Uint8Array> {
  return fitImageToJpeg(file, 1200, 480, MB, "That image is too detailed to fit 1 MB. Try another one.");
}

const MOVING = {
  icon: { use: "face", longest: 4 * MB, tooLarge: "Animated icons can be up to 4 MB." },
  banner: { use: "banner", longest: 6 * MB, tooLarge: "Animated banners can be up to 6 MB." },
} as const;

/** The file as it is when it may move; null for a picture that is to be fitted instead. */
export async function animatedImageBytes(
  file: File,
  kind: keyof typeof MOVING,
  allowed: boolean,
): Promise<Uint8Array | null> {
  if (!allowed || (file.type !== "image/gif" && file.type !== "image/webp")) return null;
  const { use, longest, tooLarge } = MOVING[kind];
  const size = await readPictureSize(file);
  const fault = size && pictureFault(size, use);
  // One that stands still can be made smaller.
  if (fault && size.frames === 1) return null;
  if (fault || file.size > longest) throw new ReadableError(fault ?? tooLarge);
  return new Uint8Array(await file.arrayBuffer());
}
