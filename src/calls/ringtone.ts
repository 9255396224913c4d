/** The sound of a call that waits to be answered. Whatever keeps it from playing leaves the call silent. */
import { loadSound, playSound } from "../application/notifications/sound";

const SOUND = "/sounds/vantro-ringtone.mp3";
const SOUND_GAIN = 0.45;
/** Rings where the sound can't be had. */
const TONES = [
  { hertz: 660, at: 0 },
  { hertz: 550, at: 0.45 },
  { hertz: 660, at: 0.9 },
  { hertz: 550, at: 1.35 },
];
const TONE_LASTS = 0.35;
const TONE_GAIN = 0.08;
const TONES_EVERY_MS = 3000;

export class Ringtone {
  private audio: AudioContext | null = null;
  private loop: AudioBufferSourceNode | null = null;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly isEnabled: () => boolean) {}

  start(): void {
    if (this.audio || typeof AudioContext === "undefined" || !this.isEnabled()) return;
    try {
      const audio = new AudioContext();
      this.audio = audio;
      void this.sound(audio).catch(() => this.stop());
    } catch {
      this.stop();
    }
  }

  private async sound(audio: AudioContext): Promise<void> {
    await audio.resume().catch(() => {});
    const sound = await loadSound(audio, SOUND);
    if (this.audio !== audio) return;
    if (sound) {
      this.loop = playSound(audio, sound, SOUND_GAIN, true);
    } else {
      ring(audio);
      this.timer = setInterval(() => ring(audio), TONES_EVERY_MS);
    }
  }

  stop(): void {
    clearInterval(this.timer);
    this.loop?.stop();
    this.loop = null;
    this.audio?.close().catch(() => {});
    this.audio = null;
  }
}

function ring(audio: AudioContext): void {
  if (audio.state !== "running") return;
  for (const { hertz, at } of TONES) {
    const start = audio.currentTime + 0.05 + at;
    const end = start + TONE_LASTS;
    const volume = new GainNode(audio, { gain: 0 });
    volume.gain.setValueAtTime(0, start);
    volume.gain.linearRampToValueAtTime(TONE_GAIN, start + 0.03);
    volume.gain.setValueAtTime(TONE_GAIN, end - 0.05);
    volume.gain.linearRampToValueAtTime(0, end);
    const tone = new OscillatorNode(audio, { frequency: hertz });
    tone.connect(volume).connect(audio.destination);
    tone.start(start);
    tone.stop(end);
  }
}
