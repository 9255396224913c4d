import { ReadableError } from "../../application/readable-error";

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
  const canvas = await cropped(file, width, height);
  for (const quality of JPEG_QUALITY_STEPS) {
    const blob = await canvas.convertToBlob({ type: "image/jpeg", quality });
    if (blob.size <= maxBytes) return new Uint8Array(await blob.arrayBuffer());
  }
  throw new ReadableError(tooLargeText);
}

async function cropped(file: File, width: number, height: number): Promise<OffscreenCanvas> {
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new ReadableError("That image couldn't be read.");
  });
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (!context) throw new ReadableError("This browser can't resize images.");
    const scale = Math.min(bitmap.width / width, bitmap.height / height);
    const source = { width: width * scale, height: height * scale };
    const left = (bitmap.width - source.width) / 2;
    const top = (bitmap.height - source.height) / 2;
    context.imageSmoothingQuality = "high";
    // JPEG knows no transparency; what is clear in a logo would come out black.
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, width, height);
    context.drawImage(bitmap, left, top, source.width, source.height, 0, 0, width, height);
    return canvas;
  } finally {
    bitmap.close();
  }
}
