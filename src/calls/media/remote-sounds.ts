/** Plays what the others in a call say and share, each track once its encryption is proven. */
import type { RemoteTrack } from "livekit-client";

export class RemoteSounds {
  private readonly waiting = new Map<string, RemoteTrack>();
  /** The library forgets its elements before it says that a track has gone. */
  private readonly playing = new Map<string, HTMLAudioElement>();
  private readonly container = document.createElement("div");
  private isDeafened = false;
  /** Null is the system's. */
  speakerId: string | null = null;
  private volume = 100;

  constructor() {
    this.container.hidden = true;
    this.container.dataset.lyraxCallAudio = "";
    document.body.append(this.container);
  }

  add(key: string, track: RemoteTrack): void {
    this.waiting.set(key, track);
  }

  playProven(isProven: (key: string) => boolean): void {
    for (const [key, track] of this.waiting) {
      if (!isProven(key)) continue;
      this.waiting.delete(key);
      const element = new Audio();
      this.playing.set(key, element);
      this.container.append(element);
      track.attach(element);
      this.adjust(element);
    }
  }

  remove(key: string): void {
    this.waiting.delete(key);
    const element = this.playing.get(key);
    if (!element) return;
    this.playing.delete(key);
    element.srcObject = null;
    element.remove();
  }

  setDeafened(isDeafened: boolean): void {
    this.isDeafened = isDeafened;
    this.adjustAll();
  }

  setOutput({ speakerId, volume }: { speakerId: string | null; volume: number }): void {
    this.speakerId = speakerId;
    this.volume = volume;
    this.adjustAll();
  }

  setSpeaker(speakerId: string): void {
    this.setOutput({ speakerId, volume: this.volume });
  }

  end(): void {
    for (const key of [...this.playing.keys()]) this.remove(key);
    this.waiting.clear();
    this.container.remove();
  }

  private adjustAll(): void {
    for (const element of this.playing.values()) this.adjust(element);
  }

  private adjust(element: HTMLAudioElement): void {
    element.muted = this.isDeafened;
    // The library lifts the muting by itself, for example when a microphone opens.
    element.volume = this.isDeafened ? 0 : Math.min(1, Math.max(0, this.volume / 100));
    // A speaker that is gone leaves the sound where it is.
    element.setSinkId?.(this.speakerId ?? "").catch(() => {});
  }
}
