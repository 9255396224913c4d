/** What becomes of a clip that is chosen as an avatar: its first seconds, small and silent. */
import { ReadableError } from "../../application/readable-error";
import { fitWithin } from "../transfers/preview-thumbnail";
import { openVideo, pickRecordingVideoMime, record, streamOf } from "../transfers/record-video";

const SECONDS = 3;
/** Twice what the largest face needs on a dense screen. */
const LONGEST_SIDE = 640;

export async function avatarLoop(clip: File): Promise<Blob> {
  const end = new AbortController();
  try {
    const type = pickRecordingVideoMime();
    if (!type) throw new Error("Nothing can be recorded");
    const { signal } = end;
    const video = await openVideo(clip, signal, signal);
    video.muted = true;
    const size = fitWithin(video.videoWidth, video.videoHeight, LONGEST_SIDE);
    const loop = await record(video, streamOf(video, size, signal), {
      type,
      seconds: SECONDS,
      signal,
      end: signal,
    });
    if (loop.size === 0) throw new Error("Nothing was recorded");
    return loop;
  } catch {
    throw new ReadableError("That clip couldn't be converted here. Try another one, or a GIF.");
  } finally {
    end.abort();
  }
}
