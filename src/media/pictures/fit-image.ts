import { ReadableError } from "../../application/readable-error";
import { withPicture } from "./with-picture";

/** The encoder's qualities, tried in turn until the picture is small enough. */
const JPEG_QUALITY_STEPS = [0.86, 0.76, 0.66, 0.56] as const;

/** Crops a chosen picture around its centre to exactly this size; every failure has a message for the user. */
export async function fitImageToJpeg(
  file: File,
  width: number,
  height: number,
  maxBytes: number,
  tooLargeText: string,
): Promise<Uint8Array> {
  if (!file.type.startsWith("image/")) throw new ReadableError("Choose an image file.");
  const canvas = await withPicture(file, (picture) => cropped(picture, width, height));
  for (const quality of JPEG_QUALITY_STEPS) {
    const blob = await canvas.convertToBlob({ type: "image/jpeg", quality });
    if (blob.size <= maxBytes) return new Uint8Array(await blob.arrayBuffer());
  }
  throw new ReadableError(tooLargeText);
}

function cropped(picture: ImageBitmap, width: number, height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new ReadableError("This computer can't resize images.");
  const scale = Math.min(picture.width / width, picture.height / height);
  const source = { width: width * scale, height: height * scale };
  const left = (picture.width - source.width) / 2;
  const top = (picture.height - source.height) / 2;
  context.imageSmoothingQuality = "high";
  // JPEG knows no transparency; what is clear in a logo would come out black.
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, width, height);
  context.drawImage(picture, left, top, source.width, source.height, 0, 0, width, height);
  return canvas;
}
