/** The sound of a new message while the app is open. When several pages hear of one message, only one of them sounds. */
import type { EngineArea } from "../engine/engine";
import { loadSound, playSound } from "./sound";

const CHIME = "/sounds/vantro-notification.mp3";
const CHIME_LOCK = "vantro-message-chime";
const LAST_CHIME_KEY = "vantro.chime.last";
/** One message reaches all pages within this time. */
const HOLD_MS = 1500;
const CHIME_GAIN = 0.55;
const TONE_GAIN = 0.12;
const TONES = [
  { hertz: 880, at: 0 },
  { hertz: 1318.5, at: 0.11 },
];

let context: AudioContext | null = null;
let onBlocked: (() => void) | null = null;

export function messageChimeState(): "unsupported" | "ready" | "locked" {
  if (typeof AudioContext === "undefined") return "unsupported";
  return context?.state === "running" ? "ready" : "locked";
}

/** Runs once, when a message could not sound although the user was looking. */
function setChimeBlockedHandler(handler: () => void): void {
  onBlocked = handler;
}

export async function unlockMessageChime(): Promise<ReturnType<typeof messageChimeState>> {
  if (messageChimeState() === "unsupported") return "unsupported";
  try {
    context ??= new AudioContext();
    if (context.state === "suspended") await context.resume();
    void loadSound(context, CHIME);
  } catch {
    // No device to sound on: the state says so.
  }
  return messageChimeState();
}

export function soundChime(volume: number, isSeen: boolean): void {
  void triggerMessageChime(volume).then((sounded) => {
    if (sounded || volume <= 0 || !isSeen || !onBlocked) return;
    onBlocked();
    onBlocked = null;
  });
}

/** Answers whether this page may sound at all. */
export async function triggerMessageChime(volume: number): Promise<boolean> {
  if (!context || volume <= 0) return false;
  if (context.state !== "running") await context.resume().catch(() => {});
  if (context.state !== "running") return false;
  const audio = context;
  // Not every browser has named locks.
  const locks: LockManager | undefined = navigator.locks;
  if (!locks) {
    if (claimChimeSlot(Date.now())) void play(audio, Math.min(100, volume) / 100);
    return true;
  }
  void locks.request(CHIME_LOCK, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    await play(audio, Math.min(100, volume) / 100);
    await new Promise((resolve) => setTimeout(resolve, HOLD_MS));
  });
  return true;
}

/** Two pages that look at the very same moment may both sound. */
function claimChimeSlot(now: number): boolean {
  try {
    if (now - Number(localStorage.getItem(LAST_CHIME_KEY)) < HOLD_MS) return false;
    localStorage.setItem(LAST_CHIME_KEY, String(now));
  } catch {
    // Without storage every page sounds.
  }
  return true;
}

async function play(audio: AudioContext, volume: number): Promise<void> {
  const sound = await loadSound(audio, CHIME);
  if (sound) playSound(audio, sound, CHIME_GAIN * volume);
  else playTones(audio, TONE_GAIN * volume);
}

/** In place of a sound file that can't be had. */
function playTones(audio: AudioContext, gain: number): void {
  for (const { hertz, at } of TONES) {
    const start = audio.currentTime + 0.02 + at;
    const oscillator = new OscillatorNode(audio, { frequency: hertz });
    const envelope = new GainNode(audio, { gain: 0 });
    envelope.gain.setValueAtTime(0, start);
    envelope.gain.linearRampToValueAtTime(gain, start + 0.015);
    envelope.gain.exponentialRampToValueAtTime(0.0001, start + 0.16);
    oscillator.connect(envelope).connect(audio.destination);
    oscillator.start(start);
    oscillator.stop(start + 0.18);
  }
}

export const CHIME_AREA: EngineArea = {
  goLive(engine) {
    void unlockMessageChime();
    setChimeBlockedHandler(() =>
      engine.notice("info", "Message sounds can't play right now. Settings › Notifications has a test."),
    );
  },
};
