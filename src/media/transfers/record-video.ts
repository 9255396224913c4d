/**
 * Encodes a video anew by playing it once into a recorder: that is the only encoder that every browser has, and it takes as
 * long as the video. `end` comes in every case, and lets go of all that was opened.
 */
import { baseMimeType } from "../voice/voice-rules";

const VIDEO_BIT_RATE = 1_800_000;
const AUDIO_BIT_RATE = 96_000;
export const BIT_RATE = VIDEO_BIT_RATE + AUDIO_BIT_RATE;
export const LARGEST_RESULT = 67_108_864;
const RECORDED_TYPES = ["video/mp4;codecs=avc1,mp4a.40.2", "video/mp4", "video/webm;codecs=vp8,opus"];
const FRAME_RATE = 30;
const SLICE_MS = 1000;
const FIRST_FRAME_MS = 15_000;
const SOUND_START_MS = 5000;
const SPARE_MS = 30_000;

export function pickRecordingVideoMime(): string | null {
  if (typeof MediaRecorder === "undefined") return null;
  return RECORDED_TYPES.find((type) => MediaRecorder.isTypeSupported(type)) ?? null;
}

/** With its first frame ready to be drawn. */
export async function openVideo(
  file: File,
  signal: AbortSignal,
  end: AbortSignal,
): Promise<HTMLVideoElement> {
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

/** What the video will show, as a stream in its new size. */
export function streamOf(
  video: HTMLVideoElement,
  { width, height }: { width: number; height: number },
  end: AbortSignal,
): MediaStream {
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
  end.addEventListener("abort", () => {
    clock.terminate();
    for (const track of stream.getTracks()) track.stop();
  });
  return stream;
}

/** What it will say goes into the stream, too. The user hears nothing of it. */
export async function addSound(
  video: HTMLVideoElement,
  stream: MediaStream,
  end: AbortSignal,
): Promise<void> {
  const sound = new AudioContext();
  end.addEventListener("abort", () => void sound.close());
  const speaker = sound.createMediaStreamDestination();
  sound.createMediaElementSource(video).connect(speaker);
  for (const track of speaker.stream.getAudioTracks()) stream.addTrack(track);
  await Promise.race([sound.resume(), failAfter(SOUND_START_MS, end)]);
}

function failAfter(ms: number, end: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    const timer = setTimeout(() => reject(new Error("It takes too long")), ms);
    end.addEventListener("abort", () => clearTimeout(timer));
  });
}

interface RecordingOptions {
  type: string;
  /** Of the video; all of it without. */
  seconds?: number;
  signal: AbortSignal;
  end: AbortSignal;
  onProgress?: (percent: number) => void;
}

export async function record(
  video: HTMLVideoElement,
  stream: MediaStream,
  { type: mimeType, seconds = video.duration, signal, end, onProgress }: RecordingOptions,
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
  const follow = () => {
    onProgress?.(Math.min(99, Math.round((video.currentTime / seconds) * 100)));
    if (video.currentTime >= seconds) stop();
  };
  // Letting go of the video moves it to its beginning, which is no progress any more.
  video.addEventListener("timeupdate", follow, { signal: end });
  const tooLong = AbortSignal.timeout(seconds * 1000 + SPARE_MS);
  const ended = happens(video, "ended", AbortSignal.any([signal, tooLong])).then(stop);
  recorder.start(SLICE_MS);
  await Promise.all([video.play(), Promise.race([recorded, ended.then(() => recorded)])]);
  return new Blob(slices, { type: baseMimeType(recorder.mimeType) });
}
