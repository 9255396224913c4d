/** Records one voice message. The microphone is on from `start` until `stop` or `cancel`, and not a moment longer. */
import { getPreferences } from "../../application/preferences/prefs";
import { presentMicrophone } from "../../application/present-microphone";
import { ReadableError } from "../../application/readable-error";
import { RefusedDeviceError } from "../../application/refused-device";
import {
  baseMimeType,
  clampVoiceDuration,
  LONGEST_RECORDING,
  pickVoiceRecordingMime,
  SHORTEST_RECORDING,
} from "./voice-rules";

const BIT_RATE = 48_000;
const SLICE_MS = 1000;

class VoiceRecorderError extends ReadableError {
  override readonly name = "VoiceRecorderError";
}

export interface VoiceRecording {
  blob: Blob;
  mime: string;
  durationMs: number;
}

interface Running {
  recorder: MediaRecorder;
  microphone: MediaStream;
  slices: Blob[];
  startedAt: number;
  limit: ReturnType<typeof setTimeout>;
}

export class VoiceRecorder {
  private running: Running | null = null;
  /** The start that is wanted; another number means that the user has thought better of it. */
  private wish = 0;

  /** `onLimit` is called when the longest recording is reached; the caller stops it. */
  constructor(private readonly onLimit: () => void) {}

  get elapsedMs(): number {
    return this.running ? Date.now() - this.running.startedAt : 0;
  }

  /** Without an effect when it is cancelled while the user is asked for the microphone. */
  async start(): Promise<void> {
    const mimeType = pickVoiceRecordingMime();
    if (!mimeType) throw new VoiceRecorderError("Vantro can't record audio on this computer.");
    this.cancel();
    const { wish } = this;
    const microphone = await openMicrophone();
    if (wish !== this.wish) {
      close(microphone);
      return;
    }
    try {
      const recorder = new MediaRecorder(microphone, { mimeType, audioBitsPerSecond: BIT_RATE });
      const slices: Blob[] = [];
      recorder.ondataavailable = ({ data }) => {
        if (data.size > 0) slices.push(data);
      };
      recorder.start(SLICE_MS);
      const limit = setTimeout(this.onLimit, LONGEST_RECORDING);
      this.running = { recorder, microphone, slices, startedAt: Date.now(), limit };
    } catch {
      close(microphone);
      throw new VoiceRecorderError(UNAVAILABLE);
    }
  }

  /** Null when there is nothing to keep. */
  async stop(): Promise<VoiceRecording | null> {
    const { running } = this;
    if (!running) return null;
    const { recorder, slices } = running;
    const durationMs = clampVoiceDuration(this.elapsedMs);
    const ended = new Promise<void>((resolve) => {
      // A microphone that was pulled out has ended the recording already.
      if (recorder.state === "inactive") resolve();
      recorder.onstop = () => resolve();
    });
    this.release();
    await ended;
    const mime = baseMimeType(recorder.mimeType);
    const blob = new Blob(slices, { type: mime });
    return durationMs < SHORTEST_RECORDING || blob.size === 0 ? null : { blob, mime, durationMs };
  }

  cancel(): void {
    this.wish += 1;
    this.release();
  }

  private release(): void {
    const { running } = this;
    if (!running) return;
    this.running = null;
    clearTimeout(running.limit);
    if (running.recorder.state !== "inactive") running.recorder.stop();
    close(running.microphone);
  }
}

const UNAVAILABLE = "The microphone couldn't be started. It may be in use by another app.";

const PROBLEMS: Readonly<Record<string, string>> = {
  NotFoundError: "No microphone was found.",
};

async function openMicrophone(): Promise<MediaStream> {
  // The one that the user has chosen for calls; when it isn't there, any other.
  const chosen = await presentMicrophone(getPreferences().microphoneId);
  const deviceId = chosen ? { exact: chosen } : undefined;
  const audio = { deviceId, echoCancellation: true, noiseSuppression: true };
  try {
    return await navigator.mediaDevices.getUserMedia({ audio });
  } catch (error) {
    const name = error instanceof DOMException ? error.name : "";
    if (name === "NotAllowedError") throw new RefusedDeviceError("microphone");
    throw new VoiceRecorderError(PROBLEMS[name] ?? UNAVAILABLE);
  }
}

function close(microphone: MediaStream): void {
  for (const track of microphone.getTracks()) track.stop();
}
