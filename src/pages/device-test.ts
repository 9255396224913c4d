/** Opens a microphone or camera for ten seconds, which proves that it can be used. */
import { RefusedDeviceError } from "../application/refused-device";

const TEST_LENGTH = 10_000;

export type TestedDevice = "microphone" | "camera";

interface DeviceTestEvents {
  onStart: (device: TestedDevice) => void;
  onEnd: () => void;
  /** The device was unplugged while it was tested. */
  onLost: () => void;
}

/** Holds at most one running test. */
export class DeviceTest {
  private running: { stream: MediaStream; preview: HTMLVideoElement | null } | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Grows with every start and stop, so that a device that opens late is closed again. */
  private generation = 0;

  constructor(private readonly events: DeviceTestEvents) {}

  /** Shows the camera in the preview; false when another start or a stop came in between. */
  async start(device: TestedDevice, preview: HTMLVideoElement | null): Promise<boolean> {
    this.stop();
    const generation = this.generation;
    const isCamera = device === "camera";
    const wanted = isCamera ? { video: true } : { audio: true };
    const stream = await navigator.mediaDevices.getUserMedia(wanted).catch((error) => {
      const isRefused = error instanceof DOMException && error.name === "NotAllowedError";
      throw isRefused ? new RefusedDeviceError(device) : error;
    });
    if (generation !== this.generation) {
      stopTracks(stream);
      return false;
    }
    this.running = { stream, preview };
    for (const track of stream.getTracks()) track.addEventListener("ended", () => this.lose(stream));
    this.timer = setTimeout(() => this.stop(), TEST_LENGTH);
    if (isCamera && preview) await this.show(stream, preview);
    if (generation !== this.generation) return false;
    this.events.onStart(device);
    return true;
  }

  stop(): void {
    this.generation += 1;
    clearTimeout(this.timer);
    if (!this.running) return;
    const { stream, preview } = this.running;
    this.running = null;
    stopTracks(stream);
    if (preview) preview.srcObject = null;
    this.events.onEnd();
  }

  private async show(stream: MediaStream, preview: HTMLVideoElement): Promise<void> {
    preview.srcObject = stream;
    try {
      await preview.play();
    } catch (failure) {
      // A stop in the meantime has interrupted it, which is no failure.
      if (this.running?.stream !== stream) return;
      this.stop();
      throw failure;
    }
  }

  private lose(stream: MediaStream): void {
    if (this.running?.stream !== stream) return;
    this.events.onLost();
    this.stop();
  }
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
