/**
 * Makes a video smaller before it is sent, by playing it once into a recorder: that is the only encoder that every
 * browser has, and it takes as long as the video.
 */
import { ReadableError } from "../../application/readable-error";
import { withoutMetadata } from "../metadata/without-metadata";
import { baseMimeType } from "../voice/voice-rules";
import { fitWithin } from "./preview-thumbnail";

const LONGEST_SIDE = 1280;
const VIDEO_BIT_RATE = 1_800_000;
const AUDIO_BIT_RATE = 96_000;
const BIT_RATE = VIDEO_BIT_RATE + AUDIO_BIT_RATE;
const LARGEST_RESULT = 67_108_864;
const RECORDED_TYPES = ["video/mp4;codecs=avc1,mp4a.40.2", "video/mp4", "video/webm;codecs=vp8,opus"];
const FRAME_RATE = 30;
const SLICE_MS = 1000;
const FIRST_FRAME_MS = 15_000;
const SOUND_START_MS = 5000;
const SPARE_MS = 30_000;

class VideoOptimizationError extends ReadableError {
  override readonly name = "VideoOptimizationError";

  constructor(fileName: string) {
    super(`"${fileName}" couldn't be optimized here. Select Original file to send it unchanged.`);
  }
}

/** A film that is small enough, or wouldn't get any smaller, stays as it is, but no longer tells where it was taken. */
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

  const stream = await playInto(video, fitWithin(width, height, LONGEST_SIDE), end);
  const recording = await record(video, stream, type, signal, end, onProgress);
  signal.throwIfAborted();
  if (recording.size === 0) throw new Error("Nothing was recorded");
  if (recording.size >= file.size) return withoutMetadata(file);
  onProgress(100);
  const ending = recording.type === "video/mp4" ? "mp4" : "webm";
  const name = `${file.name.replace(/\.[^.]*$/, "")}.${ending}`;
  return new File([recording], name, { type: recording.type, lastModified: file.lastModified });
}

export function isSmallEnough(bytes: number, seconds: number, width: number, height: number): boolean {
  return Math.max(width, height) <= LONGEST_SIDE && (bytes * 8) / seconds <= BIT_RATE;
}

function pickRecordingVideoMime(): string | null {
  if (typeof MediaRecorder === "undefined") return null;
  return RECORDED_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? null;
}

/** With its first frame ready to be drawn. */
async function openVideo(file: File, signal: AbortSignal, end: AbortSignal): Promise<HTMLVideoElement> {
  const url = URL.createObjectURL(file);
  const video = document.createElement("video");
  end.addEventListener("abort", () => {
    video.pause();
    video.removeAttribute("src");
    video.load();
    URL.revokeObjectURL(url);
  });
  Object.assign(video, { playsInline: true, preload: "auto", src: url });
  await happens(video, "loadeddata", AbortSignal.any([signal, AbortSignal.timeout(FIRST_FRAME_MS)]));
  return video;
}

/** Fails with the element's error, or when the signal says that it takes too long. */
function happens(video: HTMLVideoElement, event: string, stop: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener("error", () => reject(new Error("The browser can't play this video")), {
      once: true,
    });
    stop.addEventListener("abort", () => reject(stop.reason), { once: true });
    if (stop.aborted) reject(stop.reason);
  });
}

/** What the video will show and say, as a stream in its new size. The user hears nothing of it. */
async function playInto(
  video: HTMLVideoElement,
  { width, height }: { width: number; height: number },
  end: AbortSignal,
): Promise<MediaStream> {
  const canvas = document.createElement("canvas");
  // Encoders want even sides.
  canvas.width = Math.max(2, width - (width % 2));
  canvas.height = Math.max(2, height - (height % 2));
  const surface = canvas.getContext("2d", { alpha: false });
  if (!surface) throw new Error("Nothing can be drawn");
  const draw = () => surface.drawImage(video, 0, 0, canvas.width, canvas.height);
  draw();
  const stream = canvas.captureStream(FRAME_RATE);
  const clock = new Worker(new URL("./frame-clock.ts", import.meta.url), { type: "module" });
  clock.onmessage = draw;
  clock.postMessage(1000 / FRAME_RATE);

  const sound = new AudioContext();
  end.addEventListener("abort", () => {
    clock.terminate();
    for (const track of stream.getTracks()) track.stop();
    void sound.close();
  });
  const speaker = sound.createMediaStreamDestination();
  sound.createMediaElementSource(video).connect(speaker);
  for (const track of speaker.stream.getAudioTracks()) stream.addTrack(track);
  await Promise.race([sound.resume(), failAfter(SOUND_START_MS, end)]);
  return stream;
}

function failAfter(ms: number, end: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    const timer = setTimeout(() => reject(new Error("It takes too long")), ms);
    end.addEventListener("abort", () => clearTimeout(timer));
  });
}

async function record(
  video: HTMLVideoElement,
  stream: MediaStream,
  mimeType: string,
  signal: AbortSignal,
  end: AbortSignal,
  onProgress: (percent: number) => void,
): Promise<Blob> {
  const recorder = new MediaRecorder(stream, {
    mimeType,
    videoBitsPerSecond: VIDEO_BIT_RATE,
    audioBitsPerSecond: AUDIO_BIT_RATE,
  });
  const stop = () => {
    if (recorder.state !== "inactive") recorder.stop();
  };
  end.addEventListener("abort", stop);
  const slices: Blob[] = [];
  let bytes = 0;
  const recorded = new Promise<void>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => {
      slices.push(data);
      bytes += data.size;
      if (bytes > LARGEST_RESULT) reject(new Error("The result is too large"));
    };
    recorder.onstop = () => resolve();
    recorder.onerror = () => reject(new Error("The browser can't record this video"));
  });
  const tellProgress = () => {
    onProgress(Math.min(99, Math.round((video.currentTime / video.duration) * 100)));
  };
  // Letting go of the video moves it to its beginning, which is no progress any more.
  video.addEventListener("timeupdate", tellProgress, { signal: end });
  const tooLong = AbortSignal.timeout(video.duration * 1000 + SPARE_MS);
  const ended = happens(video, "ended", AbortSignal.any([signal, tooLong])).then(stop);
  recorder.start(SLICE_MS);
  await Promise.all([video.play(), ended, recorded]);
  return new Blob(slices, { type: baseMimeType(recorder.mimeType) });
}
