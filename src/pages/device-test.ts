/** Opens a microphone or camera for ten seconds, which proves that it can be used. */

const TEST_LENGTH = 10_000;

export interface DeviceTestEvents {
  onEnd: () => void;
  /** The device was unplugged while it was tested. */
  onLost: () => void;
}

/** Holds at most one running test. */
export class DeviceTest {
  private stream: MediaStream | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Grows with every start and stop, so that a device that opens late is closed again. */
  private generation = 0;

  constructor(private readonly events: DeviceTestEvents) {}

  async start(kind: "microphone" | "camera"): Promise<MediaStream | null> {
    this.stop();
    const generation = this.generation;
    const stream = await navigator.mediaDevices.getUserMedia(
      kind === "camera" ? { video: true } : { audio: true },
    );
    if (generation !== this.generation) {
      stopTracks(stream);
      return null;
    }
    this.stream = stream;
    for (const track of stream.getTracks()) {
      track.addEventListener("ended", () => {
        if (this.stream !== stream) return;
        this.events.onLost();
        this.stop();
      });
    }
    this.timer = setTimeout(() => this.stop(), TEST_LENGTH);
    return stream;
  }

  stop(): void {
    this.generation += 1;
    clearTimeout(this.timer);
    if (!this.stream) return;
    stopTracks(this.stream);
    this.stream = null;
    this.events.onEnd();
  }
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
