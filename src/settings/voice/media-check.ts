/** Opens a microphone and a camera to try them, and tells how loud the microphone is. */

const SAMPLES = 1024;

/** Without these cameras the microphone can still be tried: none is there, or another program has it. */
const CAMERA_FALLBACK_ERRORS = ["NotFoundError", "NotReadableError", "OverconstrainedError"];

export interface MediaCheckStream {
  stream: MediaStream;
  cameraMissing: boolean;
}

/** Without a camera's id, any will do. */
export async function openMediaCheckStream(
  audio: MediaTrackConstraints,
  cameraId: string,
): Promise<MediaCheckStream> {
  const media = navigator.mediaDevices;
  try {
    const video = cameraId ? { deviceId: { exact: cameraId } } : true;
    return { stream: await media.getUserMedia({ audio, video }), cameraMissing: false };
  } catch (error) {
    if (!(error instanceof DOMException) || !CAMERA_FALLBACK_ERRORS.includes(error.name)) throw error;
    return { stream: await media.getUserMedia({ audio }), cameraMissing: true };
  }
}

export function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** From 0 to 1. The root brings quiet voices into sight. */
export function audioLevel(samples: Float32Array): number {
  if (samples.length === 0) return 0;
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
  return Math.min(1, Math.sqrt(Math.sqrt(power)));
}

/** Tells the level with each frame, in hundredths, until the signal aborts. */
export function watchLevel(stream: MediaStream, signal: AbortSignal, onLevel: (level: number) => void): void {
  const context = new AudioContext();
  const analyser = new AnalyserNode(context, { fftSize: SAMPLES });
  context.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(SAMPLES);
  let frame = 0;
  const measure = () => {
    analyser.getFloatTimeDomainData(samples);
    onLevel(Math.round(audioLevel(samples) * 100) / 100);
    frame = requestAnimationFrame(measure);
  };
  measure();
  signal.addEventListener("abort", () => {
    cancelAnimationFrame(frame);
    void context.close();
  });
}
