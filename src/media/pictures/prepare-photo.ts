/**
 * Makes photos smaller before they go out. What moves, and what can't be made smaller, keeps its pixels; but unless the
 * original is asked for, no photo tells where it was taken.
 */
import { ReadableError } from "../../application/readable-error";
import { withoutMetadata } from "../metadata/without-metadata";
import { fitWithin } from "../transfers/preview-thumbnail";
import { drawScaled } from "./draw-scaled";
import { sniffImageType } from "./image-type";
import { withPicture } from "./with-picture";

const PHOTO_TYPES: ReadonlySet<string> = new Set(["image/jpeg", "image/png", "image/webp"]);
const LARGEST_PHOTO = 33_554_432;

const PRESETS = {
  standard: { longestSide: 1600, quality: 0.82 },
  hd: { longestSide: 4096, quality: 0.92 },
};
const AUTOMATIC = { longestSide: 2560, quality: 0.85 };
/** Screenshots of whole pages and panoramas are there to be looked into. */
const LONG_RATIO = 3;

export type PhotoQuality = "auto" | "original" | keyof typeof PRESETS;

export async function preparePhoto(file: File, quality: PhotoQuality = "auto"): Promise<File> {
  if (quality === "original") return file;
  if (quality === "auto") return (await autoOptimizePhoto(file)) ?? withoutMetadata(file);
  if (!(await canBeDrawnAnew(file))) return withoutMetadata(file);
  const { longestSide, ...encoding } = PRESETS[quality];
  try {
    const drawn = await withPicture(file, (picture) =>
      drawScaled(picture, fitWithin(picture.width, picture.height, longestSide), {
        type: file.type,
        ...encoding,
      }),
    );
    if (drawn) return photoFile(drawn, file);
  } catch {
    // It says the same as a browser that can't draw.
  }
  throw new ReadableError(
    `"${file.name}" couldn't be prepared on this computer. Choose Original to send it as it is.`,
  );
}

/** Null where the photo is better as it is. */
async function autoOptimizePhoto(file: File): Promise<File | null> {
  try {
    if (!(await canBeDrawnAnew(file))) return null;
    return await withPicture(file, async (picture) => {
      const { width, height } = picture;
      if (Math.max(width, height) / Math.max(1, Math.min(width, height)) >= LONG_RATIO) return null;
      const { longestSide, quality } = AUTOMATIC;
      const size = fitWithin(width, height, longestSide);
      const drawn = await drawScaled(picture, size, { type: "image/webp", quality });
      const isScaled = size.width !== width || size.height !== height;
      return drawn && (isScaled || drawn.size < file.size) ? photoFile(drawn, file) : null;
    });
  } catch {
    return null;
  }
}

async function canBeDrawnAnew(file: File): Promise<boolean> {
  if (!PHOTO_TYPES.has(file.type) || file.size > LARGEST_PHOTO) return false;
  return !sniffImageType(new Uint8Array(await file.arrayBuffer()))?.animated;
}

function photoFile(drawn: Blob, { name, lastModified }: File): File {
  return new File([drawn], photoFileName(name, drawn.type), { type: drawn.type, lastModified });
}

const ENDINGS: Readonly<Record<string, string>> = {
  "image/jpeg": "jpg",
  "image/webp": "webp",
  "image/png": "png",
};

/** A name tells the type that the picture has now. */
export function photoFileName(name: string, mime: string): string {
  const ending = ENDINGS[mime];
  return ending ? `${name.replace(/\.[a-z0-9]{1,5}$/i, "") || "photo"}.${ending}` : name;
}
