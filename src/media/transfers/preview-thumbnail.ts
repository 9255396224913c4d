/** The small picture that a message shows of a photo or a video before anybody loads it, and the room that it takes. */
import { withPicture } from "../pictures/with-picture";

/** It only moves as a whole, so it has a size but no preview. */
const MOVING_TYPE = "image/gif";
const PICTURE_TYPES: ReadonlySet<string> = new Set([
  MOVING_TYPE,
  "image/jpeg",
  "image/png",
  "image/webp",
  "image/avif",
  "image/heic",
  "image/heif",
  "image/bmp",
]);
const VIDEO_TYPES: ReadonlySet<string> = new Set(["video/mp4", "video/webm", "video/quicktime"]);

const LARGEST_PICTURE_BYTES = 33_554_432;
const PREVIEW_MAX_BYTES = 131_072;
const PREVIEW_SIDE = 480;
const PREVIEW_QUALITY = 0.75;
const LONGEST_SIDE = 32_768;
const FIRST_FRAME_MS = 8000;

export interface PreviewThumbnail {
  /** Absent for an original that is shown itself. */
  file?: File;
  /** Of the original. */
  w: number;
  h: number;
  /** Of a video whose length is known. */
  durationMs?: number;
}

/** Null where there can't be one. It only fails when the signal aborts. */
export async function makePreviewThumbnail(
  file: Blob,
  name: string,
  signal: AbortSignal,
): Promise<PreviewThumbnail | null> {
  signal.throwIfAborted();
  const isPicture = PICTURE_TYPES.has(file.type) && file.size <= LARGEST_PICTURE_BYTES;
  if (!isPicture && !VIDEO_TYPES.has(file.type)) return null;
  const making = isPicture ? previewOfPicture(file, name) : previewOfVideo(file, name, signal);
  const preview = await making.catch(() => null);
  signal.throwIfAborted();
  return preview;
}

async function previewOfPicture(file: Blob, name: string): Promise<PreviewThumbnail | null> {
  const preview = await withPicture(file, (picture) => draw(picture, picture.width, picture.height, name));
  const isOwnPreview = file.type === MOVING_TYPE || (preview?.file?.size ?? 0) >= file.size;
  return preview && isOwnPreview ? { ...preview, file: undefined } : preview;
}

async function previewOfVideo(
  file: Blob,
  name: string,
  signal: AbortSignal,
): Promise<PreviewThumbnail | null> {
  const address = URL.createObjectURL(file);
  const video = document.createElement("video");
  try {
    await firstFrame(video, address, signal);
    const preview = await draw(video, video.videoWidth, video.videoHeight, name);
    if (!preview || !Number.isFinite(video.duration)) return preview;
    return { ...preview, durationMs: Math.round(video.duration * 1000) };
  } finally {
    video.removeAttribute("src");
    video.load();
    URL.revokeObjectURL(address);
  }
}

function firstFrame(video: HTMLVideoElement, address: string, signal: AbortSignal): Promise<void> {
  const stop = AbortSignal.any([signal, AbortSignal.timeout(FIRST_FRAME_MS)]);
  return new Promise((resolve, reject) => {
    stop.addEventListener("abort", () => reject(stop.reason));
    video.onerror = () => reject(new Error("The browser can't decode this video"));
    video.onloadeddata = () => resolve();
    Object.assign(video, { muted: true, playsInline: true, preload: "auto", src: address });
  });
}

async function draw(
  source: CanvasImageSource,
  w: number,
  h: number,
  name: string,
): Promise<PreviewThumbnail | null> {
  if (Math.min(w, h) === 0 || Math.max(w, h) > LONGEST_SIDE) return null;
  const size = fitWithin(w, h, PREVIEW_SIDE);
  const canvas = new OffscreenCanvas(size.width, size.height);
  canvas.getContext("2d")?.drawImage(source, 0, 0, size.width, size.height);
  const picture = await canvas.convertToBlob({ type: "image/webp", quality: PREVIEW_QUALITY });
  if (picture.size === 0 || picture.size > PREVIEW_MAX_BYTES) return { w, h };
  // A browser that can't write WebP gives a PNG.
  const ending = picture.type === "image/webp" ? "webp" : "png";
  const file = new File([picture], `${name.replace(/\.[^.]*$/, "")}-preview.${ending}`, {
    type: picture.type,
  });
  return { file, w, h };
}

/** The size that a picture has when its longer side is at most `bound`. */
export function fitWithin(width: number, height: number, bound: number): { width: number; height: number } {
  const scale = Math.min(1, bound / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: scaled(width), height: scaled(height) };
}
