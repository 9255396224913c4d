/** Makes a video smaller before it is sent. */
import { ReadableError } from "../../application/readable-error";
import { withoutMetadata } from "../metadata/without-metadata";
import { countPictures } from "./count-pictures";
import { fitWithin } from "./preview-thumbnail";
import {
  addSound,
  BIT_RATE,
  LARGEST_RESULT,
  openVideo,
  pickRecordingVideoMime,
  record,
  streamOf,
} from "./record-video";

const LONGEST_SIDE = 1280;
/** Of pictures in a second: half of what is drawn. With fewer, a film becomes a row of stills. */
const LEAST_RATE = 15;

class VideoOptimizationError extends ReadableError {
  override readonly name = "VideoOptimizationError";

  constructor(fileName: string) {
    super(`"${fileName}" couldn't be optimized here. Select Original file to send it unchanged.`);
  }
}

/**
 * A film that is small enough, or wouldn't get any smaller, stays as it is, but no longer tells where it was taken. So does
 * one that this machine was too busy to record.
 */
export async function optimizeVideo(
  file: File,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
): Promise<File> {
  const end = new AbortController();
  try {
    return await optimize(file, signal, end.signal, onProgress);
  } catch {
    signal.throwIfAborted();
    throw new VideoOptimizationError(file.name);
  } finally {
    end.abort();
  }
}

/** `end` comes in every case, and lets go of all that was opened. */
async function optimize(
  file: File,
  signal: AbortSignal,
  end: AbortSignal,
  onProgress: (percent: number) => void,
): Promise<File> {
  signal.throwIfAborted();
  const video = await openVideo(file, signal, end);
  const { duration, videoWidth: width, videoHeight: height } = video;
  const isReadable = Number.isFinite(duration) && duration > 0 && width > 0 && height > 0;
  if (!isReadable) throw new Error("The video has no length or size");
  if (isSmallEnough(file.size, duration, width, height)) return withoutMetadata(file);
  const type = pickRecordingVideoMime();
  if (!type || (duration * BIT_RATE) / 8 > LARGEST_RESULT) throw new Error("The video can't be recorded");

  const stream = streamOf(video, fitWithin(width, height, LONGEST_SIDE), end);
  await addSound(video, stream, end);
  const recording = await record(video, stream, { type, signal, end, onProgress });
  signal.throwIfAborted();
  if (recording.size === 0) throw new Error("Nothing was recorded");
  const isMp4 = recording.type === "video/mp4";
  const isJerky = isMp4 && (await countPictures(recording)) < duration * LEAST_RATE;
  if (isJerky || recording.size >= file.size) return withoutMetadata(file);
  onProgress(100);
  const ending = isMp4 ? "mp4" : "webm";
  const name = `${file.name.replace(/\.[^.]*$/, "")}.${ending}`;
  return new File([recording], name, { type: recording.type, lastModified: file.lastModified });
}

export function isSmallEnough(bytes: number, seconds: number, width: number, height: number): boolean {
  return Math.max(width, height) <= LONGEST_SIDE && (bytes * 8) / seconds <= BIT_RATE;
}
